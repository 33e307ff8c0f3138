import { stat } from "node:fs/promises";
import { resolve } from "node:path";
import type { RunnerContext } from "./context.ts";
import { ioError } from "./errors.ts";
import { splitPattern } from "./find-files.ts";
import type { Methods } from "./methods.ts";

const MAX_FILES = 20_000;

export function searchMethods({
  roots,
  root,
  workers,
}: RunnerContext): Methods<"fs.glob" | "fs.grep"> {
  return {
    "fs.glob": async ({ pattern, cwd = ".", limit = MAX_FILES }, signal) => {
      const within = await roots.place(cwd);
      if (!(await stat(within.real)).isDirectory()) {
        throw ioError("ENOTDIR", `'${cwd}' is not a folder`);
      }
      const { folder, glob } = splitPattern(pattern, within.asked);
      const place = await roots.place(resolve(within.asked, folder));
      const request = { glob, place, cwd: within.real, root, limit };
      return workers.run("findFiles", request, signal);
    },

    "fs.grep": async (options, signal) => {
      const place = await roots.place(options.path ?? ".");
      return workers.run("grep", { options, place, root }, signal);
    },
  };
}
