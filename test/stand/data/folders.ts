/*
 * Writes small projects to disk and commits them, so that sessions have real files and a real
 * repository to work on. The texts are kept by folder and path, and everything runs synchronously:
 * when the path is returned, the commit is there.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";

export type FolderName = "tide-tables" | "kitchen-notes";

const tide = `/**
 * The height between two tides, by how much of the time has passed.
 * @typedef {{ at: Date, height: number }} Tide
 * @param {Tide} low
 * @param {Tide} high
 * @param {Date} at
 */
export function heightAt(low, high, at) {
  const part = (at - low.at) / (high.at - low.at);
  return Math.round(low.height + (high.height - low.height) * part);
}
`;

/**
 * At 09:00 three of six hours have passed, so the height is 0.4 + 3.2 * 0.5 = 2.
 */
const tideTest = `import assert from "node:assert/strict";
import { test } from "node:test";
import { heightAt } from "./tide.js";

const low = { at: new Date("2026-05-02T06:00Z"), height: 0.4 };
const high = { at: new Date("2026-05-02T12:00Z"), height: 3.6 };

test("half way up, half the water is in", () => {
  assert.equal(heightAt(low, high, new Date("2026-05-02T09:00Z")), 2);
});
`;

const contents: Readonly<Record<FolderName, Readonly<Record<string, string>>>> = {
  "tide-tables": {
    "package.json": `${JSON.stringify({ name: "tide-tables", type: "module", scripts: { test: "node --test" } }, null, 2)}\n`,
    "README.md": "# Tide tables\n\nHeights of the tide for small harbours, for people who row.\n",
    "src/tide.js": tide,
    "src/tide.test.js": tideTest,
    "src/harbours.json": `${JSON.stringify([{ name: "Tobermory", offset: -12 }], null, 2)}\n`,
    "docs/twelfths.md": "# The rule of twelfths\n\n1, 2, 3, 3, 2, 1.\n",
  },
  "kitchen-notes": {
    "sourdough.md": "# Sourdough\n\n- 500 g flour\n- 350 g water\n",
    "shopping.md": "- Rye flour\n- Salt\n",
  },
};

/** Makes a folder with a repository in it; answers where. */
export function makeFolder(home: string, name: FolderName): string {
  const root = join(home, "Projects", name);
  for (const [file, text] of Object.entries(contents[name])) {
    // Paths such as src/tide.js need their folder first; recursive also accepts one that is
    // already there.
    mkdirSync(dirname(join(root, file)), { recursive: true });
    writeFileSync(join(root, file), text);
  }
  const git = (...args: string[]) => {
    // Given with each command, so the commit works on computers where git knows no name or
    // address.
    const person = ["-c", "user.name=Ada Lovelace", "-c", "user.email=ada@example.org"];
    execFileSync("git", [...person, ...args], { cwd: root, stdio: "pipe" });
  };
  // Names the branch here, so that the computer's own git settings don't decide it.
  git("init", "--quiet", "--initial-branch=main");
  git("add", ".");
  git("commit", "--quiet", "-m", "Start");
  return root;
}
