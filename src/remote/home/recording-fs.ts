import type { ExtensionFs } from "@velmora/core/extensions/extension-source";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";

/** Counted in characters of all files together. */
const MAX_SCAN_CHARS = 16_777_216;
const MAX_ENTRIES = 5000;

/** What was seen of a file system, by path. */
export interface FsRecord {
  readonly dirs: Map<string, string[]>;
  readonly files: Map<string, string | null>;
  readonly real: Map<string, string>;
}

/** A file system that writes down what it is asked for, and reads no more files once it holds enough. */
export function recordingFs(inner: ExtensionFs): { fs: ExtensionFs; record: FsRecord } {
  const record: FsRecord = { dirs: new Map(), files: new Map(), real: new Map() };
  let charsLeft = MAX_SCAN_CHARS;
  /** One file after another, although many are asked for at once: each has to know what is left. */
  const reads = new KeyedQueue<"files">();

  const read = async (path: string) => {
    const known = record.files.get(path);
    if (known !== undefined) return known;
    const text = charsLeft > 0 ? await inner.read(path) : null;
    charsLeft -= text?.length ?? 0;
    record.files.set(path, text);
    return text;
  };
  const fs: ExtensionFs = {
    sep: inner.sep,
    list: async (folder) => {
      const names = record.dirs.get(folder) ?? (await inner.list(folder)).slice(0, MAX_ENTRIES);
      record.dirs.set(folder, names);
      return names;
    },
    read: (path) => reads.run("files", () => read(path)),
    realpath: async (path) => {
      const real = record.real.get(path) ?? (await inner.realpath(path));
      record.real.set(path, real);
      return real;
    },
  };
  return { fs, record };
}
