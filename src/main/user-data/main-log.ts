import {
  appendFileSync,
  closeSync,
  fstatSync,
  mkdirSync,
  openSync,
  readSync,
  renameSync,
  statSync,
} from "node:fs";
import { join } from "node:path";

/** A log that has grown beyond this moves aside before the next line. */
const MOST_BYTES = 1024 * 1024;
const TAIL_BYTES = 256 * 1024;
const MOST_LINE_CHARS = 2000;

/**
 * The desktop app's own log. It writes at once, so that the last line before a crash is there, and
 * never fails: nothing that is logged is worth ending the app for.
 */
export class MainLog {
  readonly path: string;
  readonly #now: () => number;

  /** Fails when the folder can't be made. */
  constructor(folder: string, now: () => number = Date.now) {
    mkdirSync(folder, { recursive: true });
    this.path = join(folder, "main.log");
    this.#now = now;
  }

  write(message: string): void {
    try {
      const size = statSync(this.path, { throwIfNoEntry: false })?.size ?? 0;
      if (size > MOST_BYTES) renameSync(this.path, this.path.replace(/log$/, "old.log"));
      appendFileSync(this.path, `${new Date(this.#now()).toISOString()} ${message}\n`);
    } catch {
      // There is no other place to tell it.
    }
  }

  /** Writes what went wrong after what was being done, as "start failed". */
  writeFailure(what: string, thrown: unknown): void {
    this.write(`${what}: ${describeThrown(thrown)}`);
  }

  /** The last lines, without empty ones. None when the log can't be read. */
  tail(count: number): string[] {
    try {
      const { text, isWhole } = readEnd(this.path);
      const lines = text.split("\n").slice(isWhole ? 0 : 1);
      const full = lines.map((line) => line.replace(/\r$/, "")).filter((line) => line !== "");
      const last = count > 0 ? full.slice(-count) : [];
      return last.map((line) =>
        line.length > MOST_LINE_CHARS ? `${line.slice(0, MOST_LINE_CHARS)}…` : line,
      );
    } catch {
      return [];
    }
  }
}

function readEnd(path: string): { readonly text: string; readonly isWhole: boolean } {
  const file = openSync(path, "r");
  try {
    const { size } = fstatSync(file);
    const length = Math.min(size, TAIL_BYTES);
    const bytes = Buffer.alloc(length);
    const read = readSync(file, bytes, 0, length, size - length);
    return { text: bytes.toString("utf8", 0, read), isWhole: length === size };
  } finally {
    closeSync(file);
  }
}

function describeThrown(thrown: unknown): string {
  if (!(thrown instanceof Error)) return String(thrown);
  return thrown.stack || `${thrown.name}: ${thrown.message}`;
}
