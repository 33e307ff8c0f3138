/*
 * Gives a test a workspace backed by a real runner process. It builds the runner, writes the files
 * into a temporary project folder, and starts the runner with that folder as its single root. The
 * returned object takes its machine facts from the running runner, and works until the test ends.
 */
import { mkdir, realpath, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { onTestFinished } from "vitest";
import { buildRunner } from "../../../runner/scripts/build.ts";
import { trialFolder } from "../trial-folder.ts";
import { hostRunnerBinary, RunnerClient } from "./runner-client.ts";
import type { Workspace } from "./workspace.ts";

/** For tests: a folder with these files, open with the real runner until the test ends. */
export async function trialWorkspace(
  files: Readonly<Record<string, string | Buffer>> = {},
  facts: Partial<Workspace> = {},
): Promise<Workspace> {
  const machine = await realpath(trialFolder());
  const root = join(machine, "project");
  const home = join(machine, "home");
  const builds = join(machine, "builds");
  await buildRunner(builds);
  await Promise.all([mkdir(root), mkdir(home)]);
  for (const [name, content] of Object.entries(files)) {
    // A name may hold folders: "src/a.ts" needs "src" first, and a folder that is already there is
    // no error.
    await mkdir(dirname(join(root, name)), { recursive: true });
    await writeFile(join(root, name), content);
  }

  const runner = await RunnerClient.spawn({
    binaryPath: hostRunnerBinary(builds),
    roots: [root],
    // What the machine's own shells run at their start may take long.
    env: { ...process.env, HOME: home },
  });
  // Registered right after the start, so the process ends even if the test fails.
  onTestFinished(async () => void (await runner.shutdown()));
  const shells = new Map<string, Promise<string>>();
  const openShell = async () => (await runner.call("shell.open", { cwd: root })).shellId;
  return {
    id: "project",
    kind: "local",
    host: null,
    deviceId: null,
    trusted: true,
    root,
    home,
    os: runner.info.os,
    shell: runner.info.shell,
    pathSep: runner.info.pathSep,
    runner,
    // Keeps the promise rather than the id, so two calls for one session at the same moment share
    // a single shell.
    shellFor: (sessionId) => {
      const shell = shells.get(sessionId) ?? openShell();
      shells.set(sessionId, shell);
      return shell;
    },
    ...facts,
  };
}
