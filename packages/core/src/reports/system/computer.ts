import { execFile } from "node:child_process";
import { access, readFile } from "node:fs/promises";
import { release, version } from "node:os";
import { promisify } from "node:util";

/** Where facts about a computer are read; tests play another one. */
export interface Computer {
  readonly platform: string;
  readonly release: string;
  /** What the system says of itself. */
  readonly version: string;
  /** What a program puts out; nothing when it fails or takes too long. */
  run(program: string, args: readonly string[], mostMs?: number): Promise<string>;
  /** A file's text; nothing when it can't be read. */
  read(path: string): Promise<string>;
  exists(path: string): Promise<boolean>;
}

const MOST_MS = 6000;
const MOST_BYTES = 4 * 1024 * 1024;
const runFile = promisify(execFile);

export const thisComputer: Computer = {
  platform: process.platform,
  release: release(),
  version: version(),
  run: (program, args, mostMs = MOST_MS) => {
    const options = { timeout: mostMs, maxBuffer: MOST_BYTES, windowsHide: true };
    return runFile(program, args, options).then(
      ({ stdout }) => stdout,
      () => "",
    );
  },
  read: (path) => readFile(path, "utf8").catch(() => ""),
  exists: (path) =>
    access(path).then(
      () => true,
      () => false,
    ),
};

/** In one line; undefined when there is nothing in it. */
export function cleaned(text: string, maxChars = 200): string | undefined {
  return text.replace(/\s+/g, " ").trim().slice(0, maxChars) || undefined;
}
