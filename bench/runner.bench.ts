/*
 * Times the runner's glob, grep and read against the system's find, grep and tail on the same
 * files. withRunner builds the runner into a temporary folder and starts it on a root in there;
 * the figure then fills the root and hands both rivals to compare. Each runner call checks what it
 * got, so that a wrong answer fails the benchmark instead of giving a fast time.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { appendFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { hostRunnerBinary, RunnerClient } from "@velmora/core/workspaces/runner-client";
import { buildRunner } from "../packages/runner/scripts/build.ts";
import type { Figure } from "./figure.ts";

/** Gives the work a folder with a runner, and deletes the folder afterwards. */
async function withRunner<Result>(
  work: (root: string, runner: RunnerClient) => Promise<Result>,
): Promise<Result> {
  const folder = mkdtempSync(join(tmpdir(), "runner-bench-"));
  try {
    // The builds lie beside the root and not in it, so that the searches don't walk through them.
    await buildRunner(join(folder, "builds"));
    const root = join(folder, "root");
    mkdirSync(root);
    const binaryPath = hostRunnerBinary(join(folder, "builds"));
    const runner = await RunnerClient.spawn({ binaryPath, roots: [root] });
    const result = await work(root, runner);
    await runner.shutdown();
    return result;
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/** The fastest of several runs counts: other work on the computer only ever adds time. */
async function compare(ours: () => Promise<unknown>, bare: () => unknown) {
  const times = { ours: Number.POSITIVE_INFINITY, bare: Number.POSITIVE_INFINITY };
  for (let run = 0; run < 5; run++) {
    // The two take turns within each run, so that a slow spell of the computer doesn't fall on one
    // of them alone.
    for (const [name, work] of [
      ["ours", ours],
      ["bare", bare],
    ] as const) {
      const start = performance.now();
      // `await` also takes the plain value of execFileSync, which returns only after its command
      // has ended.
      await work();
      times[name] = Math.min(times[name], performance.now() - start);
    }
  }
  return { value: times.ours, ratio: times.ours / times.bare };
}

/** 100,000 files in 1,000 folders. */
function writeManyFiles(root: string, content: string): void {
  for (let folder = 0; folder < 1_000; folder++) {
    // Spreads the folders over 30 areas: folder 65 becomes area5/part65. The part number is
    // unique, so no folder is written twice.
    const path = join(root, `area${folder % 30}`, `part${folder}`);
    mkdirSync(path, { recursive: true });
    for (let file = 0; file < 100; file++) writeFileSync(join(path, `file${file}.ts`), content);
  }
  // None of these patterns matches a written file, so the ignore rules leave the expected counts
  // as they are.
  writeFileSync(join(root, ".gitignore"), "node_modules/\n*.log\n/dist\n");
}

export const figures: readonly Figure[] = [
  {
    name: "runner glob over 100,000 files",
    unit: "ms (ratio to find with times)",
    aim: 5,
    better: "lower",
    measure: () =>
      withRunner(async (root, runner) => {
        writeManyFiles(root, "");
        // find prints the time of each file, as its ratio's unit says. Its list of 100,000 paths
        // is larger than the default maxBuffer, hence the raised limit.
        return compare(
          async () => {
            const { files } = await runner.call("fs.glob", { pattern: "**/*.ts", limit: 100 });
            if (files.length !== 100) throw new Error(`Found ${files.length} files`);
          },
          () =>
            execFileSync("find", [root, "-name", "*.ts", "-type", "f", "-printf", "%T@ %p\\n"], {
              maxBuffer: 2 ** 30,
            }),
        );
      }),
  },
  {
    name: "runner grep over 100,000 files",
    unit: "ms (ratio to grep)",
    aim: 2,
    better: "lower",
    measure: () =>
      withRunner(async (root, runner) => {
        writeManyFiles(root, "export const answer = 42;\n".repeat(20));
        // The only file with the word: the other 100,000 have to be searched in vain, and exactly
        // one match is right.
        writeFileSync(join(root, "question.ts"), "export const question = null;\n");
        return compare(
          async () => {
            const { numFiles } = await runner.call("fs.grep", { pattern: "question" });
            if (numFiles !== 1) throw new Error(`Found ${numFiles} files`);
          },
          () => execFileSync("grep", ["-rl", "question", root]),
        );
      }),
  },
  {
    name: "runner read far into a 1 GB log",
    unit: "ms (ratio to tail)",
    aim: 5,
    better: "lower",
    measure: () =>
      withRunner(async (root, runner) => {
        const log = join(root, "app.log");
        // With its line break this is 100 bytes, so a block of 100,000 lines is 10 MB and 100
        // blocks make 1 GB, or 10,000,000 lines.
        const line = `2026-01-01T00:00:00Z info request served in 12 ms ${"x".repeat(49)}\n`;
        const block = line.repeat(100_000);
        for (let part = 0; part < 100; part++) await appendFile(log, block);
        // Leaves 10,000 lines to the end, enough for the 2,000 that are read. tail counts lines
        // from one, so it gets offset + 1 to skip exactly this many.
        const offset = 9_990_000;
        return compare(
          async () => {
            const read = { path: log, offset, limit: 2_000 };
            const { content } = await runner.call("fs.read", read);
            if (content !== line.repeat(2_000)) throw new Error("The wrong lines were read");
          },
          () => execFileSync("sh", ["-c", `tail -n +${offset + 1} "$0" | head -n 2000`, log]),
        );
      }),
  },
];
