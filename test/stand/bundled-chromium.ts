/*
 * Unpacks the compressed browser under node_modules into a cache folder the first time it is asked
 * for, and answers with its path and environment. The cache folder's existence is the only sign
 * that this is done, so the parts come together in a temporary folder beside it, which takes the
 * final name last.
 */
import { execFile } from "node:child_process";
import { createReadStream, createWriteStream, existsSync } from "node:fs";
import { chmod, mkdir, mkdtemp, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { promisify } from "node:util";
import { createBrotliDecompress } from "node:zlib";

const modules = join(import.meta.dirname, "../../node_modules");
const packed = join(modules, "@sparticuz/chromium/bin");
const unpacked = join(modules, ".cache/chromium");

export interface ChromiumProgram {
  readonly executablePath: string;
  readonly env?: Readonly<Record<string, string>>;
}

/** The browser that comes with the project for computers that have none, and what it needs to start. */
export async function bundledChromium(): Promise<ChromiumProgram> {
  if (!existsSync(unpacked)) await unpack();
  return {
    executablePath: join(unpacked, "chromium"),
    env: { LD_LIBRARY_PATH: join(unpacked, "lib"), FONTCONFIG_PATH: unpacked },
  };
}

/**
 * Names the fonts by their final path, though it is written while they still lie in the temporary
 * folder.
 */
const fontsConf = `<?xml version="1.0"?>
<fontconfig><dir>/usr/share/fonts</dir><dir>${join(unpacked, "fonts")}</dir></fontconfig>
`;

/** Aside first, since several test runs may do this at once, and each may be cut off. */
async function unpack(): Promise<void> {
  await mkdir(join(modules, ".cache"), { recursive: true });
  const folder = await mkdtemp(join(modules, ".cache/unpacking-"));
  try {
    const program = join(folder, "chromium");
    await Promise.all([
      unbrotli("chromium.br", program).then(() => chmod(program, 0o755)),
      untar("al2023.tar.br", folder),
      untar("fonts.tar.br", folder),
    ]);
    await writeFile(join(folder, "fonts.conf"), fontsConf);
    // Fails if another run has already put its filled folder there; the catch accepts that,
    // because the browser is then in place.
    await rename(folder, unpacked);
  } catch (error) {
    if (!existsSync(unpacked)) throw error;
  } finally {
    // After a successful rename nothing is left under this name, and force keeps that from being
    // an error.
    await rm(folder, { recursive: true, force: true });
  }
}

const unbrotli = (name: string, to: string) =>
  pipeline(createReadStream(join(packed, name)), createBrotliDecompress(), createWriteStream(to));

async function untar(name: string, folder: string): Promise<void> {
  const archive = join(folder, name.replace(/\.br$/, ""));
  await unbrotli(name, archive);
  await promisify(execFile)("tar", ["-xf", archive, "-C", folder]);
  // Otherwise the archive would move into the cache too.
  await rm(archive);
}
