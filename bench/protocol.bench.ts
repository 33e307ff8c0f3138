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
function lifetime(script: string): number {
  const start = performance.now();
  const { status, stderr } = spawnSync(process.execPath, ["--input-type=module", "-e", script]);
  if (status !== 0) throw new Error(`The started process failed: ${stderr}`);
  return performance.now() - start;
}

export const figures: readonly Figure[] = [
  {
    name: "protocol import",
    unit: "ms more than a bare start",
    better: "lower",
    async measure() {
      // The fastest of several runs counts: other work on the computer only ever adds time.
      let bare = Number.POSITIVE_INFINITY;
      let loaded = Number.POSITIVE_INFINITY;
      for (let run = 0; run < 10; run++) {
        bare = Math.min(bare, lifetime(""));
        loaded = Math.min(loaded, lifetime(importEverything));
      }
      return { value: loaded - bare, ratio: loaded / bare };
    },
  },
];
