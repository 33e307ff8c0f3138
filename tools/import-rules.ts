/** Fails when a file imports across a border that the folders' rules close. */
import { globSync, readFileSync } from "node:fs";
import { dirname, join, relative } from "node:path";

/** What each folder may import of the others; the longest matching folder counts. */
const allowed: Record<string, readonly string[]> = {
  "packages/protocol": [],
  "packages/core": ["packages/protocol"],
  "packages/runner": ["packages/protocol"],
  "packages/testkit": ["packages/protocol"],
  src: ["packages/core", "packages/protocol"],
  ui: ["packages/protocol"],
};

/** The window UI's folders, lowest first: each may import those of the lines before its own. */
const uiLayers: readonly (readonly string[])[] = [
  ["client"],
  ["kit"],
  ["conversation"],
  ["session-list"],
  ["composer"],
  // The page of a session is made of panes, and of the button that shares it.
  ["code-panes", "coop"],
  ["settings", "library", "sessions", "sandboxed"],
  ["shell"],
];
const uiFolder = (path: string) => /^ui\/([^/]+)\//.exec(path)?.[1];
const uiLayer = (path: string) =>
  uiLayers.findIndex((layer) => layer.includes(uiFolder(path) ?? ""));

/** Whether an import within the window UI leads up, or to a page beside its own. */
function leadsUp(file: string, to: string): boolean {
  const [from, target] = [uiLayer(file), uiLayer(to)];
  if (from < 0 || target < 0 || uiFolder(file) === uiFolder(to)) return false;
  return target >= from;
}

const borders = Object.keys(allowed);
const folderOf = (path: string) => borders.find((folder) => path.startsWith(`${folder}/`));

/**
 * Tests and benchmarks may use everything: they put a piece between its real or scripted neighbours.
 * So may the trials that several tests share, such as `trial-backend.ts`.
 */
const isTest = (path: string) => /\.(test|bench)\.tsx?$|\/trial-[\w-]+\.ts$/.test(path);

/** Statements at a line's beginning, and dynamic imports; a comment that says "from" is neither. */
const importPattern =
  /^(?:import\s+|(?:import|export)\s[^"';]*?\sfrom\s+)["']([^"']+)["']|\bimport\(\s*["']([^"']+)["']/gm;

/** The path, below the repository, that an import leads to, or null for an outside package. */
function target(file: string, specifier: string): string | null {
  if (specifier.startsWith(".")) return relative(".", join(dirname(file), specifier));
  const own = /^@velmora\/([^/]+)(\/.*)?$/.exec(specifier);
  return own ? `packages/${own[1]}/src${own[2] ?? ""}` : null;
}

const problems: string[] = [];
for (const file of globSync(["packages/*/src/**/*.{ts,tsx}", "src/**/*.ts", "ui/**/*.{ts,tsx}"], {
  exclude: (path) => path === "node_modules",
})) {
  const home = folderOf(file);
  if (!home || isTest(file)) continue;
  for (const match of readFileSync(file, "utf8").matchAll(importPattern)) {
    const specifier = match[1] ?? match[2] ?? "";
    const to = target(file, specifier);
    if (to === null) {
      if (home === "packages/protocol" && specifier !== "zod")
        problems.push(`${file}: the protocol package may import zod only, not ${specifier}`);
      continue;
    }
    const away = folderOf(to);
    if (away !== home && !(away && allowed[home]?.includes(away)))
      problems.push(`${file}: ${home} may not import ${specifier}`);
    if (leadsUp(file, to)) problems.push(`${file}: ${uiFolder(file)} may not import ${specifier}`);
  }
}

for (const problem of problems) console.error(problem);
if (problems.length) process.exit(1);
