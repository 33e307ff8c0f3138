import { execFileSync, fork } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { BackendHost } from "@velmora/testkit/backend-host";
import type { Figure } from "./figure.ts";

const program = new URL("../src/backend/main.ts", import.meta.url);
const starts = 5;

async function inNewFolder<Result>(work: (folder: string) => Promise<Result>): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), "velmora-bench-"));
  try {
    return await work(folder);
  } finally {
    await rm(folder, { recursive: true });
  }
}

async function startBare() {
  const child = fork(new URL("bare-process.ts", import.meta.url));
  await once(child, "message");
  return child;
}

/** In milliseconds, the shortest of several: what else the computer does only makes them longer. */
async function shortest(start: () => Promise<() => unknown>): Promise<number> {
  const times: number[] = [];
  for (let count = 0; count < starts; count++) {
    const began = performance.now();
    const end = await start();
    times.push(performance.now() - began);
    await end();
  }
  return Math.min(...times);
}

/** In MiB. */
function residentMemory(pid: number | undefined): number {
  return Number(execFileSync("ps", ["-o", "rss=", "-p", String(pid)], { encoding: "utf8" })) / 1024;
}

export const figures: readonly Figure[] = [
  {
    name: "backend start",
    unit: "ms",
    better: "lower",
    measure: () =>
      inNewFolder(async (folder) => {
        const value = await shortest(async () => {
          const host = await BackendHost.start({ program, folder });
          return () => host.shutDown();
        });
        const bare = await shortest(async () => {
          const child = await startBare();
          return () => child.kill();
        });
        return { value, ratio: value / bare };
      }),
  },
  {
    name: "backend memory when idle",
    unit: "MiB",
    better: "lower",
    measure: () =>
      inNewFolder(async (folder) => {
        const host = await BackendHost.start({ program, folder });
        const bare = await startBare();
        await sleep(2_000);
        const value = residentMemory(host.pid);
        const ratio = value / residentMemory(bare.pid);
        bare.kill();
        await host.shutDown();
        return { value, ratio };
      }),
  },
];
