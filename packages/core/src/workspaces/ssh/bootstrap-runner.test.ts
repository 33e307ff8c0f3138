/*
 * Runs bootstrapRunner against a trial ssh host and checks both what it returns and the sentences
 * it fails with. The first tests upload a real build, then open a channel to it with RunnerClient
 * and end it through shutdown. The failure tests replace programs on the host, such as uname or
 * cat, so that one chosen step of the bootstrap goes wrong. Those get by with a made-up manifest
 * or no runner folder at all.
 */
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { buildRunner } from "../../../../runner/scripts/build.ts";
import { trialFolder } from "../../trial-folder.ts";
import { RunnerClient } from "../runner-client.ts";
import { bootstrapRunner } from "./bootstrap-runner.ts";
import { remoteRun } from "./remote-run.ts";
import { remoteRunnerChannel } from "./remote-runner-channel.ts";
import { sshShell } from "./remote-shell.ts";
import { trialSshHost } from "./trial-ssh-host.ts";

async function builds(): Promise<string> {
  const folder = trialFolder();
  await buildRunner(folder);
  return folder;
}

// The counts follow the steps of bootstrapRunner. A first run takes 4 commands: probe, checksum,
// upload, checksum. The second finds an equal checksum and stops after probe and checksum, which
// makes 6.
test("the runner is uploaded once, and serves a folder whatever its name", async () => {
  const host = trialSshHost();
  const shell = sshShell(host.ssh, "build");
  const runnerDir = await builds();
  const ready = await bootstrapRunner(shell, runnerDir);
  expect(host.commands()).toHaveLength(4);
  expect(await bootstrapRunner(shell, runnerDir)).toEqual(ready);
  expect(host.commands()).toHaveLength(6);

  // The quote, the spaces and the dollar sign would each break or change the command if the path
  // reached the remote shell unquoted.
  const root = join(host.home, "a 'quoted' $folder");
  mkdirSync(root);
  writeFileSync(join(root, "notes.txt"), "hello");
  const channel = remoteRunnerChannel(shell, ready, [root], {
    env: { GIT_CEILING_DIRECTORIES: host.home },
  });
  const client = await RunnerClient.connect(channel);
  expect(client.info).toMatchObject({ roots: [root], home: ready.home });
  expect(await client.call("fs.read", { path: "notes.txt" })).toMatchObject({ content: "hello" });
  expect((await client.shutdown()).code).toBe(0);
});

test("a host may greet people, and keep Node.js where only their terminals find it", async () => {
  // The greeting looks like an answer of uname and ends without a line break. remoteRun must cut
  // it off at its marker, and the channel must end its line before the runner speaks.
  const host = trialSshHost({ greeting: "Welcome!\nLinux x86_64 --> ", bare: true });
  const shell = sshShell(host.ssh, "build");
  const runnerDir = await builds();
  await expect(bootstrapRunner(shell, runnerDir)).rejects.toThrow(
    /^build has no Node\.js 20 or newer, which remote workspaces need there\. Install it from/,
  );
  // Fits the first pattern that FIND_NODE tries below the home folder.
  const own = join(host.home, ".nvm/versions/node/v24.0.0/bin/node");
  mkdirSync(dirname(own), { recursive: true });
  symlinkSync(process.execPath, own);
  const ready = await bootstrapRunner(shell, runnerDir);
  expect(ready).toMatchObject({ home: host.home, node: own });
  const client = await RunnerClient.connect(remoteRunnerChannel(shell, ready, [host.home]));
  expect(client.info.roots).toEqual([host.home]);
  await client.shutdown();

  // The login shell's own choice comes first.
  const chosen = join(host.home, "node");
  symlinkSync(process.execPath, chosen);
  // Prints a greeting before the path, as a start file might; FIND_NODE keeps just the last line.
  host.program("login", `echo Hi; echo ${JSON.stringify(chosen)}`);
  expect((await bootstrapRunner(shell, runnerDir)).node).toBe(chosen);
});

/**
 * Answers `uname -s` with the name and any other call with the machine.
 */
const system = (name: string, machine: string) =>
  `[ "$1" = -s ] && echo ${name} || echo ${machine}`;

// toThrow looks for each message as a part of the whole, so a row may leave out how the sentence
// begins.
test.for<[what: string, program: string, script: string, message: string]>([
  [
    "another system",
    "uname",
    system("FreeBSD", "amd64"),
    "build runs FreeBSD on amd64; remote workspaces need Linux or macOS on x86-64 or ARM64.",
  ],
  [
    "a system without a build",
    "uname",
    system("Darwin", "arm64"),
    "no runner build for darwin-arm64.",
  ],
  [
    "a full disk",
    "cat",
    "echo disk full >&2; exit 1",
    "Uploading the runner to build failed: disk full",
  ],
  [
    "a damaged upload",
    "cat",
    "echo broken",
    "The runner on build doesn't match its checksum after upload.",
  ],
])("%s is told", async ([, program, script, message]) => {
  const host = trialSshHost();
  host.program("uname", system("Linux", "x86_64"));
  host.program(program, script);
  const runnerDir = trialFolder();
  const build = { file: "runner", sha256: "0".repeat(64) };
  // Listing linux-amd64 alone lets Darwin on arm64 pass the probe and fail at the manifest, while
  // FreeBSD already fails in the probe.
  const manifest = { version: "1", binaries: { "linux-amd64": build } };
  writeFileSync(join(runnerDir, "checksums.json"), JSON.stringify(manifest));
  writeFileSync(join(runnerDir, "runner"), "#!/bin/sh");
  await expect(bootstrapRunner(sshShell(host.ssh, "build"), runnerDir)).rejects.toThrow(message);
});

test("a host that is silent, refuses or can't be asked is told in a sentence", async () => {
  const host = trialSshHost();
  const shell = sshShell(host.ssh, "build");
  // What the killed program started must not keep anybody waiting.
  host.program("uname", "sleep 20");
  // 600 ms are rounded to 1 second in the message. The empty runner folder doesn't matter, since
  // the probe fails before anything is read from it.
  await expect(bootstrapRunner({ ...shell, timeoutMs: 600 }, "")).rejects.toThrow(
    "build didn't answer within 1 seconds.",
  );
  host.set({ down: true });
  await expect(bootstrapRunner(shell, "")).rejects.toThrow(/^ssh: connect to host .* refused$/);
  // Calls remoteRun directly, as the sentence depends only on the local program's name, without
  // its folder and without `.exe` in any case.
  const missing = (command: string) => remoteRun({ ...shell, command }, "true");
  await expect(missing("/none/gh")).rejects.toThrow("Codespaces need the GitHub CLI (gh)");
  await expect(missing("C:\\Tools\\ssh.EXE")).rejects.toThrow("This computer has no ssh command.");
  await expect(missing("/none/tool")).rejects.toThrow("Can't run /none/tool: spawn");
});
