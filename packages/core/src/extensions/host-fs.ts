/*
 * Gives extension lookup the local disk through Node, turning failed listings and reads into empty
 * answers, while `realpath` still rejects.
 */
import { readdir, realpath } from "node:fs/promises";
import { sep } from "node:path";
import { codeOf } from "../code-of.ts";
import { readTextFile } from "../fs/read-text-file.ts";
import { messageOf } from "../message-of.ts";
import type { ExtensionFs } from "./extension-source.ts";

/** The backend's own machine. */
export const hostFs: ExtensionFs = {
  sep,
  list: (folder) => readdir(folder).catch(() => []),
  read: (path, refused) =>
    readTextFile(path).catch((error) => {
      // ENOTDIR means that a parent in the path is a plain file, so nothing is there either.
      const isMissing = ["ENOENT", "ENOTDIR"].includes(codeOf(error) ?? "");
      if (!isMissing) refused?.(messageOf(error));
      return null;
    }),
  realpath,
};
