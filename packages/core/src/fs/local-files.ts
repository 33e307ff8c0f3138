import { randomUUID } from "node:crypto";
import { chmod, mkdir, readdir, realpath, rename, rm, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { codeOf } from "../code-of.ts";
import { readTextFile } from "./read-text-file.ts";
import { watchFiles } from "./watch-files.ts";

export interface FolderEntry {
  readonly name: string;
  readonly kind: "dir" | "file";
}

/** The backend's access to its own configuration files: settings, prompt templates, instructions. */
export class NodeWorkspaceFs {
  /** The file's text, or null when there is no such file. */
  async read(path: string): Promise<string | null> {
    return await unlessMissing(readTextFile(path), null);
  }

  /**
   * Replaces the file in one step, so that readers see the old text or the new one. A file that is
   * there keeps its permissions, and a symbolic link stays one: the file behind it is written.
   */
  async write(path: string, text: string): Promise<void> {
    await mkdir(dirname(path), { recursive: true });
    const target = await unlessMissing(realpath(path), path);
    const existing = await unlessMissing(stat(target), null);
    const mode = existing ? existing.mode & 0o777 : 0o644;
    const temporary = join(dirname(target), `.${process.pid}.${Date.now()}.${randomUUID()}.tmp`);
    try {
      await writeFile(temporary, text, { mode, flush: true });
      // The process's mask has taken permissions away that the existing file has.
      if (existing) await chmod(temporary, mode);
      await rename(temporary, target);
    } catch (error) {
      await rm(temporary, { force: true });
      throw error;
    }
  }

  /** What the folder holds; a symbolic link counts as a file, whatever it leads to. */
  async list(folder: string): Promise<FolderEntry[]> {
    const entries = await unlessMissing(readdir(folder, { withFileTypes: true }), []);
    return entries
      .filter((entry) => entry.isDirectory() || entry.isFile() || entry.isSymbolicLink())
      .map((entry) => ({ name: entry.name, kind: entry.isDirectory() ? "dir" : "file" }));
  }

  /** Calls back with each file that changed at or below the paths, and answers how to stop. */
  watch(paths: readonly string[], onChange: (path: string) => void): () => void {
    return watchFiles(paths, onChange);
  }
}

async function unlessMissing<Found, Else>(
  found: Promise<Found>,
  otherwise: Else,
): Promise<Found | Else> {
  try {
    return await found;
  } catch (error) {
    if (codeOf(error) === "ENOENT") return otherwise;
    throw error;
  }
}
