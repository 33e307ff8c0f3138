/*
 * Serves the file search methods by placing the requested folder through `roots` and handing the
 * slow work to the worker pool. A glob is one job. A grep first lists its files in one job, then
 * searches them in parallel parts whose findings are joined at the end. The request's signal goes
 * to each job, so cancelling reaches all parts.
 */
import { stat } from "node:fs/promises";
import { availableParallelism } from "node:os";
import { resolve } from "node:path";
import type { RunnerContext } from "../context.ts";
import { ioError } from "../errors.ts";
import type { Methods } from "../methods.ts";
import { splitPattern } from "./find-files.ts";
import { joinFindings } from "./grep.ts";

/**
 * Only the default for globs; a caller's own limit isn't capped here.
 */
const MAX_FILES = 20_000;
/** Workers that share a search; others still need some of them. */
const MAX_PARTS = 4;
/** Fewer files are searched sooner than they are shared out. */
const MIN_PART_FILES = 1_000;

export function searchMethods({
  roots,
  root,
  searchers,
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
      return searchers.run("findFiles", request, signal);
    },

    "fs.grep": async (options, signal) => {
      const place = await roots.place(options.path ?? ".");
      const files = await searchers.run("filesToSearch", { options, place, root }, signal);
      const findings = inParts(files).map((part) =>
        searchers.run("grep", { options, place, files: part }, signal),
      );
      // Promise.all keeps the order of the parts, whichever worker finishes first.
      return joinFindings(await Promise.all(findings), options);
    },
  };
}

/** At least one part, which also finds out whether the pattern is valid. */
function inParts(files: readonly string[]): string[][] {
  // With four processors, 2,500 files give a share of 625, raised to 1,000, so the parts hold
  // 1,000, 1,000 and 500; 10,000 files give four parts of 2,500.
  const share = Math.ceil(files.length / Math.min(MAX_PARTS, availableParallelism()));
  const size = Math.max(share, MIN_PART_FILES);
  const parts = [files.slice(0, size)];
  for (let start = size; start < files.length; start += size) {
    parts.push(files.slice(start, start + size));
  }
  return parts;
}
