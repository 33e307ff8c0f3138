/*
 * Checks how the program is found, downloaded and replaced, with a local server playing the npm
 * registry and a folder made anew before each test. `addVersion` plants installed versions
 * straight on disk, while `registry` starts a server with one release and a binary whose `fetch`
 * goes to it. Tests then compare the requests in the server's log with what is left in `dir`.
 * Refused releases share one table, which also checks that the version installed before survives
 * them.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { startModelServer } from "@velmora/testkit/model-server/model-server";
import { beforeEach, expect, test } from "vitest";
import { trialFolder } from "../trial-folder.ts";
import { ClaudeCodeBinary } from "./claude-code-binary.ts";
import { platformPackage } from "./platform-package.ts";

let root: string;
let dir: string;
beforeEach(() => {
  root = trialFolder();
  dir = join(root, "bin");
});

const name = "@anthropic-ai/claude-code-linux-arm64-musl";
const computer = { platform: "linux", arch: "arm64", musl: true };

/**
 * Lays a version out as the lookup expects it: a folder named by the version, with the program
 * directly in it.
 */
function addVersion(version: string): void {
  mkdirSync(join(dir, version), { recursive: true });
  writeFileSync(join(dir, version, "claude"), version);
}

/**
 * Fields of `release` replace the defaults one by one, so a case names only what is unusual about
 * it. `await using` closes the server through `Symbol.asyncDispose`, even when an expectation
 * throws.
 */
async function registry(release: object) {
  const files = { claude: "the program" };
  const server = await startModelServer({
    packages: [{ name, version: "2.1.0", files, ...release }],
  });
  const binary = new ClaudeCodeBinary({ dir, fetch: server.fetch, env: {}, ...computer });
  return { server, binary, [Symbol.asyncDispose]: () => server.close() };
}

test("chooses the newest installed version", async () => {
  // As text, 2.0.10 would sort before 2.0.9, so only a comparison by number makes it the newest.
  // This loop also creates `dir`, which the non-recursive `mkdirSync` below relies on.
  for (const version of ["2.0.9", "2.0.10", "1.9.9"]) addVersion(version);
  // One whose program is missing, and the rest of a download.
  for (const name of ["3.0.0", ".download-1-2"]) mkdirSync(join(dir, name));
  const binary = new ClaudeCodeBinary({ dir, fetch, env: {}, ...computer });
  expect(await binary.path()).toEqual({ path: join(dir, "2.0.10", "claude"), version: "2.0.10" });
  expect(await binary.status()).toEqual({ installed: true, version: "2.0.10" });

  const env = { VELMORA_CLAUDE_CODE_BIN: "/opt/claude" };
  const named = new ClaudeCodeBinary({ dir, fetch, env, ...computer });
  // With a program named by the environment, even an update returns before it picks a package or
  // fetches anything. Its status has no version, because only the path is known.
  await named.install(true);
  expect(await named.status()).toEqual({ installed: true });
});

test("replaces the installed version by a newer one, once for all who ask", async () => {
  addVersion("2.0.9");
  await using trial = await registry({
    files: { "package.json": '{"bin":{"claude":"lib/start"}}', "lib/start": "the program" },
  });
  const { binary, server } = trial;
  await binary.install();
  // An installed version satisfies a plain install, so not even the newest version is asked for.
  expect(server.log).toEqual([]);

  const install = binary.install(true);
  // `toBe` compares the promises themselves: the second caller gets the one already in progress.
  expect(binary.install(true)).toBe(install);
  // The old version stays usable during the download. `installing` is there but null, as no
  // fraction has been reported yet.
  expect(await binary.status()).toMatchObject({ installing: null, version: "2.0.9" });
  await install;
  expect(server.log.map(({ path }) => path)).toEqual([
    "/@anthropic-ai%2fclaude-code-linux-arm64-musl/latest",
    `/${name}/-/claude-code-linux-arm64-musl-2.1.0.tgz`,
  ]);
  expect(readdirSync(dir)).toEqual(["2.1.0"]);
  const program = await binary.path();
  expect(readFileSync(program?.path ?? "", "utf8")).toBe("the program");
  expect(await binary.status()).toEqual({ installed: true, version: "2.1.0" });
  await binary.install(true);
  // The third request only asks which version is the latest; 2.1.0 is already there, so no
  // download follows.
  expect(server.log).toHaveLength(3);
});

const incomplete = `The npm registry's answer for ${name} is incomplete.`;
/**
 * Each entry holds the odd part of the release, the expected error and whether the package is
 * downloaded before it is refused. Where the registry's answer alone shows the fault, one request
 * is logged instead of two.
 */
const faulty: Record<string, [release: object, error: string, downloads: boolean]> = {
  "no safe digest": [{ dist: { integrity: "sha1-abc" } }, incomplete, false],
  "a path as its version": [{ version: "1.2.3/../../../stolen" }, incomplete, false],
  "a download elsewhere": [
    { dist: { tarball: "https://registry.npmjs.org.example/x.tgz" } },
    "The download address is not on the npm registry.",
    false,
  ],
  "another digest": [
    { dist: { integrity: "sha512-abc" } },
    "The download does not match the checksum the npm registry gives for it.",
    true,
  ],
  "its program outside of it": [
    { files: { "package.json": '{"bin":"../../precious"}' } },
    "The package holds no claude program.",
    true,
  ],
};

test.each(Object.entries(faulty))(
  "refuses a release with %s",
  async (_, [release, error, downloads]) => {
    addVersion("2.0.9");
    // From a folder inside `dir`, `../../precious` leads to this file, so it must be neither taken
    // for the program nor removed.
    writeFileSync(join(root, "precious"), "");
    await using trial = await registry(release);
    await expect(trial.binary.install(true)).rejects.toThrow(error);
    expect(trial.server.log).toHaveLength(downloads ? 2 : 1);
    expect(readdirSync(dir)).toEqual(["2.0.9"]);
    expect(existsSync(join(root, "precious"))).toBe(true);
    // It only matters while there is no program.
    expect(await trial.binary.status()).toEqual({ installed: true, version: "2.0.9" });
    // With the folder gone, the same object falls back on the message it kept from the failed
    // install.
    rmSync(dir, { recursive: true });
    expect(await trial.binary.status()).toEqual({ installed: false, error });
  },
);

test("a program that wasn't written whole isn't installed", async () => {
  // `lib` is both a file and the folder of `lib/start`, so writing the package fails partway.
  // Neither a version nor a partial download may stay behind.
  const files = { claude: "the program", lib: "", "lib/start": "can't lie in a file" };
  await using trial = await registry({ files });
  await expect(trial.binary.install(true)).rejects.toThrow("lib");
  expect(readdirSync(dir)).toEqual([]);
});

test("knows which computers the program is published for", async () => {
  expect(platformPackage("darwin", "arm64", false)).toBe("@anthropic-ai/claude-code-darwin-arm64");
  expect(platformPackage("freebsd", "x64", false)).toBeUndefined();
  const binary = new ClaudeCodeBinary({ dir, fetch, env: {}, platform: "linux", arch: "ia32" });
  await expect(binary.install()).rejects.toThrow(
    "Claude Code is not published for this kind of computer.",
  );
});
