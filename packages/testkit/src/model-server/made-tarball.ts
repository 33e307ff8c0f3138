import { gzipSync } from "node:zlib";

export interface ScriptedLink {
  /** Where a symbolic link leads. */
  link: string;
}

/** A gzip-compressed archive of files, all of them executable, and links. */
export function madeTarball(files: [path: string, content: string | ScriptedLink][]): Buffer {
  const entries = files.flatMap(([path, content]) => {
    if (typeof content !== "string") return [headerOf(path, 0, content.link)];
    const data = Buffer.from(content);
    return [headerOf(path, data.length), data, Buffer.alloc(-data.length & 511)];
  });
  return gzipSync(Buffer.concat([...entries, Buffer.alloc(1024)]));
}

function headerOf(path: string, size: number, link?: string): Buffer {
  const header = Buffer.alloc(512);
  const octal = (value: number, digits: number) => value.toString(8).padStart(digits, "0");
  header.write(path, 0);
  header.write(`${octal(0o755, 7)}\0${octal(0, 7)}\0${octal(0, 7)}\0`, 100);
  header.write(`${octal(size, 11)}\0${octal(0, 11)}\0`, 124);
  // The sum counts its own field as eight spaces.
  header.write(`        ${link === undefined ? 0 : 2}`, 148);
  header.write(link ?? "", 157);
  header.write("ustar\x0000", 257);
  const sum = header.reduce((total, byte) => total + byte, 0);
  header.write(`${octal(sum, 6)}\0 `, 148);
  return header;
}
