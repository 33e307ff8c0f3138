import { lstat, mkdir, realpath, stat, unlink } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { RpcError } from "@velmora/protocol/rpc/jsonrpc";
import {
  RUNNER_ANCESTOR_NAMES,
  RunnerErrorCode,
  type RunnerMethod,
  type RunnerParams,
} from "@velmora/protocol/runner";
import type { RunnerContext } from "../context.ts";
import { ioError, isMissing } from "../errors.ts";
import type { Methods } from "../methods.ts";
import { realTarget } from "../roots.ts";
import { regularFile, replaceFile } from "./write-file.ts";

type FileMethod = Exclude<Extract<RunnerMethod, `fs.${string}`>, "fs.glob" | "fs.grep">;

const MAX_INSTRUCTIONS = 4 * 1024 * 1024;

export function fileMethods({ roots, root, workers }: RunnerContext): Methods<FileMethod> {
  const writes = new KeyedQueue<string>();

  return {
    "fs.read": async ({ path, encoding = "utf8", ...how }, signal) => {
      const { real } = await roots.place(path);
      return workers.run("readFile", { ...how, path: real, encoding }, signal);
    },

    "fs.write": async ({ path, content, encoding, mkdirp, expectSha256 }, signal) => {
      const { real } = await roots.place(path);
      return writes.run(real, async () => {
        const before = await regularFile(real);
        if (expectSha256 !== undefined) {
          const actualSha256 = before ? await workers.run("hashFile", real, signal) : null;
          if (expectSha256 !== (actualSha256 ?? "")) throw conflict(path, actualSha256);
        }
        if (mkdirp) await mkdir(dirname(real), { recursive: true });
        await replaceFile(real, Buffer.from(content, encoding), before);
        return { created: before === null };
      });
    },

    // A link that leads out is told, not refused: callers compare where it leads. So is one to a
    // file that isn't there yet, since a write would make it.
    "fs.stat": async ({ path }) => {
      const named = roots.named(path);
      const real = await realpath(named).catch(async (error) => {
        if (!isMissing(error)) throw error;
        throw ioError(error.code, `'${path}' doesn't exist`, { path: await realTarget(named) });
      });
      const stats = await stat(real);
      const file = stats.isFile() ? "file" : "other";
      return { type: stats.isDirectory() ? "dir" : file, size: stats.size, path: real };
    },

    "fs.list": async ({ path, depth = 1, respectGitignore = false }, signal) => {
      const place = await roots.place(path);
      return workers.run("listFolder", { place, root, depth, respectGitignore }, signal);
    },

    "fs.mkdir": async ({ path, recursive = false }) => {
      const { real } = await roots.place(path);
      await mkdir(real, { recursive });
      return {};
    },

    "fs.remove": async ({ path }) => {
      const entry = await roots.entry(path);
      if ((await lstat(entry)).isDirectory()) throw ioError("EISDIR", `'${path}' is a folder`);
      await unlink(entry);
      return {};
    },

    "fs.readAncestors": async ({ from, names }, signal) => {
      const { asked } = await roots.place(from);
      const files: { path: string; content: string }[] = [];
      for (const folder of foldersDownTo(asked)) {
        for (const name of names) {
          const path = join(folder, name);
          const real = await instructionFile(path);
          if (!real) continue;
          const read = { path: real, encoding: "utf8" } as const;
          const { content, binary } = await workers.run("readFile", read, signal);
          if (!binary) files.push({ path, content });
        }
      }
      return { files };
    },
  };
}

function conflict(path: RunnerParams<"fs.write">["path"], actualSha256: string | null): RpcError {
  const message = actualSha256 ? `${path} has changed` : `${path} doesn't exist`;
  return new RpcError(RunnerErrorCode.Conflict, message, { actualSha256 });
}

function foldersDownTo(path: string): string[] {
  const above = dirname(path);
  return above === path ? [path] : [...foldersDownTo(above), path];
}

/**
 * Where an instruction file really is, or null without one. These files may lie above the roots, so
 * a link of such a name must not open any other file.
 */
async function instructionFile(path: string): Promise<string | null> {
  try {
    const real = await realpath(path);
    const isOne = RUNNER_ANCESTOR_NAMES.some((name) => basename(name) === basename(real));
    const stats = await stat(real);
    return isOne && stats.isFile() && stats.size <= MAX_INSTRUCTIONS ? real : null;
  } catch {
    return null;
  }
}
