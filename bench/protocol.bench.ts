import { spawnSync } from "node:child_process";
import { globSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type { Figure } from "./figure.ts";

const source = join(import.meta.dirname, "../packages/protocol/src");

const importEverything = globSync("**/*.ts", { cwd: source })
  .filter((file) => !file.endsWith(".test.ts"))
  .map((file) => `import ${JSON.stringify(pathToFileURL(join(source, file)))};`)
  .join("\n");

/** Milliseconds that a fresh Node.js process takes to run the script and end. */
function lifetime(script: string, flags: readonly string[]): number {
  const start = performance.now();
  const args = [...flags, "--input-type=module", "-e", script];
  const { status, stderr } = spawnSync(process.execPath, args);
  if (status !== 0) throw new Error(`The started process failed: ${stderr}`);
  return performance.now() - start;
}

/** How much longer a start takes that imports everything. */
async function importTime(flags: readonly string[] = []) {
  // The fastest of several runs counts: other work on the computer only ever adds time.
  let bare = Number.POSITIVE_INFINITY;
  let loaded = Number.POSITIVE_INFINITY;
  for (let run = 0; run < 10; run++) {
    bare = Math.min(bare, lifetime("", flags));
    loaded = Math.min(loaded, lifetime(importEverything, flags));
  }
  return { value: loaded - bare, ratio: loaded / bare };
}

const figure = { unit: "ms more than a bare start", better: "lower" } as const;

export const figures: readonly Figure[] = [
  { ...figure, name: "protocol import", measure: () => importTime() },
  {
    ...figure,
    // As `npm start` runs the processes; the first of the runs fills the cache.
    name: "protocol import, compiled before",
    measure: () =>
      importTime(["--import", new URL("../src/compile-cache.js", import.meta.url).href]),
  },
];
