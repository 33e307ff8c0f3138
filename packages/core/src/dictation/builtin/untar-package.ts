/*
 * Unzips the archive in memory and walks through its tar headers, keeping the plain files directly
 * under "package/".
 */
import { promisify } from "node:util";
import { gunzip } from "node:zlib";

const BLOCK = 512;
/** One plain file name directly in the package. */
const OWN_FILE = /^package\/(?!\.{1,2}$)([\w.-]+)$/;

export interface PackageFile {
  readonly name: string;
  readonly bytes: Buffer;
}

/** The files that lie directly in an npm package's archive. */
export async function untarPackage(archive: Buffer): Promise<PackageFile[]> {
  const tar = await promisify(gunzip)(archive);
  const files: PackageFile[] = [];
  let at = 0;
  while (at + BLOCK <= tar.length) {
    const header = tar.subarray(at, at + BLOCK);
    // A block of zeros marks the end of a tar archive.
    if (header.every((byte) => byte === 0)) break;
    const field = (start: number, end: number) => {
      const text = header.toString("latin1", start, end);
      return text.split("\0", 1)[0] ?? "";
    };
    // Sizes are octal text: "00000001274" is 700.
    const size = Number.parseInt(field(124, 136).trim() || "0", 8);
    if (!Number.isSafeInteger(size)) throw new Error("The speech engine’s package is damaged.");
    const prefix = field(345, 500);
    const path = prefix ? `${prefix}/${field(0, 100)}` : field(0, 100);
    // Deeper paths, "." and ".." give no name and are passed over.
    const name = OWN_FILE.exec(path)?.[1];
    const isFile = field(156, 157) === "" || field(156, 157) === "0";
    const start = at + BLOCK;
    if (name && isFile) files.push({ name, bytes: tar.subarray(start, start + size) });
    // Contents fill whole blocks: 700 bytes take two, so the next header is 1,024 bytes on.
    at = start + Math.ceil(size / BLOCK) * BLOCK;
  }
  return files;
}
