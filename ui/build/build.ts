/**
 * Builds the window UI into `dist/ui`, only when something that goes into it has changed since the last
 * build. A start never waits for more than that, and a build that fails leaves the last good one.
 */
import { createHash } from "node:crypto";
import {
  existsSync,
  globSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { join, resolve } from "node:path";
import { build } from "vite";

const root = resolve(import.meta.dirname, "../..");
const stampFile = join(root, "dist/ui-build");

/** Names, sizes and times of all sources: cheap to read, and different after every change. */
function sourcesStamp(): string {
  const hash = createHash("sha256");
  const sources = globSync(["ui/**/*", "packages/protocol/src/**/*.ts"], { cwd: root }).sort();
  for (const file of sources) {
    const { size, mtimeMs } = statSync(join(root, file));
    hash.update(`${file} ${size} ${mtimeMs}\n`);
  }
  return hash.update(readFileSync(join(root, "package-lock.json"))).digest("hex");
}

async function buildInto(outDir: string): Promise<void> {
  const { env } = process;
  const before = env.NODE_ENV;
  // A test that needs the build says "test" here, and would leave people React's slow trial version.
  env.NODE_ENV = "production";
  try {
    await build({
      configFile: join(import.meta.dirname, "vite.config.ts"),
      logLevel: "warn",
      build: { outDir },
    });
  } finally {
    if (before === undefined) delete env.NODE_ENV;
    else env.NODE_ENV = before;
  }
}

const stamp = sourcesStamp();
const isBuilt =
  existsSync(join(root, "dist/ui/index.html")) &&
  existsSync(stampFile) &&
  readFileSync(stampFile, "utf8") === stamp;

if (!isBuilt) {
  // Aside first: others may serve the last build meanwhile, or be building as well.
  const folder = join(root, "dist/ui");
  const [next, last] = [`${folder}-next-${process.pid}`, `${folder}-last-${process.pid}`];
  await buildInto(next);
  if (existsSync(folder)) renameSync(folder, last);
  renameSync(next, folder);
  rmSync(last, { recursive: true, force: true });
  writeFileSync(stampFile, stamp);
}
