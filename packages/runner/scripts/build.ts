/** Builds the runner for every system: `node packages/runner/scripts/build.ts [folder]`. */
import { createHash } from "node:crypto";
import { chmod, mkdir, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { runnerBinaryName } from "@velmora/protocol/runner";
import { build } from "esbuild";
import manifest from "../package.json" with { type: "json" };

const runnerFolder = resolve(import.meta.dirname, "..");

/** The hosts that runners are uploaded to, as Node.js names them and as the manifest does. */
const hosts = [
  { platform: "linux", arch: "x64", key: "linux-amd64" },
  { platform: "linux", arch: "arm64", key: "linux-arm64" },
  { platform: "darwin", arch: "x64", key: "darwin-amd64" },
  { platform: "darwin", arch: "arm64", key: "darwin-arm64" },
];
const windows = [
  { platform: "win32", arch: "x64" },
  { platform: "win32", arch: "arm64" },
];

/**
 * Writes the runner under each of its names, with the checksums that uploads are compared to. All
 * builds are the same script, which runs with the Node.js of the machine.
 */
export async function buildRunner(folder: string): Promise<void> {
  const script = await bundle();
  await mkdir(folder, { recursive: true });
  for (const { platform, arch } of [...hosts, ...windows]) {
    const path = join(folder, runnerBinaryName(platform, arch));
    await writeFile(path, script);
    await chmod(path, 0o755);
  }
  const sha256 = createHash("sha256").update(script).digest("hex");
  const binaries = Object.fromEntries(
    hosts.map(({ platform, arch, key }) => [
      key,
      { file: runnerBinaryName(platform, arch), sha256 },
    ]),
  );
  await writeJson(join(folder, "checksums.json"), { version: manifest.version, binaries });
  // Without a file ending, the nearest package.json decides how Node.js reads a script.
  await writeJson(join(folder, "package.json"), { type: "commonjs" });
}

/**
 * On a host the script stands alone, and a package.json in the person's home may then make it an ES
 * module, which has no `require`.
 */
const banner = `#!/usr/bin/env node
var require = typeof require === "function" ? require : process.getBuiltinModule;`;

async function bundle(): Promise<Uint8Array> {
  const { outputFiles } = await build({
    entryPoints: [join(runnerFolder, "src", "main.ts")],
    bundle: true,
    platform: "node",
    target: "node20",
    format: "cjs",
    minifySyntax: true,
    minifyWhitespace: true,
    legalComments: "inline",
    banner: { js: banner },
    write: false,
  });
  const [file] = outputFiles;
  if (!file) throw new Error("The bundler wrote nothing");
  return file.contents;
}

const writeJson = (path: string, value: unknown) =>
  writeFile(path, `${JSON.stringify(value, null, 2)}\n`);

if (import.meta.main) await buildRunner(process.argv[2] ?? join(runnerFolder, "dist"));
