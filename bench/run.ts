/** Prints the benchmarks' figures; arguments choose those whose names begin so. */
import { globSync } from "node:fs";
import type { Figure } from "./figure.ts";

const chosen = process.argv.slice(2).join(" ");
const round = (value: number) => Number(value.toPrecision(3));

for (const file of globSync("*.bench.ts", { cwd: import.meta.dirname }).sort()) {
  const { figures } = (await import(`./${file}`)) as { figures: readonly Figure[] };
  for (const { measure, ...figure } of figures) {
    if (!figure.name.startsWith(chosen)) continue;
    const { value, ratio } = await measure();
    const line = { name: figure.name, value: round(value), unit: figure.unit };
    console.log(
      JSON.stringify({
        ...line,
        ...(ratio === undefined ? {} : { ratio: round(ratio) }),
        ...(figure.aim === undefined ? {} : { aim: figure.aim }),
        better: figure.better,
      }),
    );
  }
}
// Servers and workers that a figure left open must not keep the command running.
process.exit(0);
