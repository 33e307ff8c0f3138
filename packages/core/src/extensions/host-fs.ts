import { readdir, readFile, realpath } from "node:fs/promises";
import { sep } from "node:path";
import type { ExtensionFs } from "./extension-source.ts";

/** The backend's own machine. */
export const hostFs: ExtensionFs = {
  sep,
  list: (folder) => readdir(folder).catch(() => []),
  read: (path) => readFile(path, "utf8").catch(() => null),
  realpath,
};
