/*
 * Gets a host ready to serve folders: it learns the system, home folder and Node.js there, picks
 * the matching build from the local checksums.json, and uploads it unless the host already has it.
 * Each step is a separate command through remoteRun, and the probe comes first because the build's
 * key and the remote path derive from its answer. What the host can't offer ends in an SshError
 * with a sentence for people.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { FIND_NODE } from "./find-node.ts";
import { remoteRun, TIMEOUT_MS } from "./remote-run.ts";
import { quote, type RemoteShell } from "./remote-shell.ts";
import { SshError } from "./ssh-error.ts";

/**
 * Replaces the shell's own limit for the upload alone, which sends a whole build rather than a
 * short command.
 */
const UPLOAD_TIMEOUT_MS = 120_000;

/** What a host is ready to serve folders with. */
export interface RemoteRunner {
  /** The runner's path there. */
  readonly runner: string;
  /** The Node.js there that runs it. */
  readonly node: string;
  readonly home: string;
}

/** Makes sure that the host has this version's runner; uploads it when the checksum differs. */
export async function bootstrapRunner(
  shell: RemoteShell,
  runnerDir: string,
): Promise<RemoteRunner> {
  const { key, home, node } = await probe(shell);
  const { version, file, sha256 } = await readBuild(runnerDir, key);
  // The home folder is spelled out because the path is quoted later, and a shell doesn't expand
  // `~` or `$HOME` within single quotes. With the version in the path, builds of different
  // versions don't replace each other.
  const runner = `${home}/.velmora/runner/${version}/velmora-runner`;
  if ((await checksum(shell, runner)) === sha256) return { runner, node, home };

  await upload(shell, runner, await readFile(join(runnerDir, file)));
  // Also fails on a host that has neither sha256sum nor shasum, where the checksum is empty.
  if ((await checksum(shell, runner)) !== sha256) {
    throw new SshError(`The runner on ${shell.label} doesn't match its checksum after upload.`);
  }
  return { runner, node, home };
}

/**
 * From what uname prints to the words in the manifest's keys: Linux on x86_64 becomes linux-amd64.
 */
const SYSTEMS = new Map([
  ["Linux", "linux"],
  ["Darwin", "darwin"],
]);
const PROCESSORS = new Map([
  ["x86_64", "amd64"],
  ["amd64", "amd64"],
  ["aarch64", "arm64"],
  ["arm64", "arm64"],
]);

async function probe(shell: RemoteShell): Promise<{ key: string; home: string; node: string }> {
  const { label, timeoutMs = TIMEOUT_MS } = shell;
  // FIND_NODE must stand last, because it exits the script once it has found a Node.js. `sh -c`
  // keeps the script independent of the person's login shell there.
  const { code, stdout, stderr, timedOut } = await remoteRun(
    shell,
    `sh -c ${quote(`uname -s; uname -m; printf "%s\\n" "$HOME"; ${FIND_NODE}`)}`,
  );
  const said = stderr.trim();
  // Comes before the exit code, which is null for a killed program and would be told as a failed
  // connection.
  if (timedOut) {
    const seconds = Math.round(timeoutMs / 1000);
    const reason = said ? `: ${said}` : ".";
    throw new SshError(`${label} didn't answer within ${seconds} seconds${reason}`);
  }
  if (code !== 0) throw new SshError(said || `Connecting to ${label} failed (exit ${code}).`);

  // One line each, in the order of the script. Without a Node.js the fourth line is missing and
  // node is undefined.
  const [system = "", machine = "", home, node] = stdout
    .trim()
    .split("\n")
    .map((line) => line.trim());
  const [os, processor] = [SYSTEMS.get(system), PROCESSORS.get(machine)];
  if (!os || !processor || !home) {
    throw new SshError(
      `${label} runs ${system} on ${machine}; remote workspaces need Linux or macOS on x86-64 or ARM64.`,
    );
  }
  if (!node) {
    throw new SshError(
      `${label} has no Node.js 20 or newer, which remote workspaces need there. Install it from https://nodejs.org or with the system’s package manager, then try again.`,
    );
  }
  return { key: `${os}-${processor}`, home, node };
}

const Manifest = z.object({
  version: z.string(),
  binaries: z.record(z.string(), z.object({ file: z.string(), sha256: z.string() })),
});

async function readBuild(runnerDir: string, key: string) {
  const text = await readFile(join(runnerDir, "checksums.json"), "utf8");
  const { version, binaries } = Manifest.parse(JSON.parse(text));
  const build = binaries[key];
  if (!build) throw new SshError(`This app has no runner build for ${key}.`);
  return { version, ...build };
}

/** Empty when the host has no such file, or nothing to compute it with. */
async function checksum(shell: RemoteShell, path: string): Promise<string> {
  const file = quote(path);
  // Linux usually has sha256sum and macOS shasum; both print the checksum first, which cut keeps.
  // The exit code is cut's and tells nothing about the file, so only the text counts.
  const { stdout } = await remoteRun(
    shell,
    `(sha256sum ${file} 2>/dev/null || shasum -a 256 ${file} 2>/dev/null) | cut -d' ' -f1`,
  );
  return stdout.trim();
}

async function upload(shell: RemoteShell, path: string, input: Uint8Array): Promise<void> {
  // The final name only ever holds a whole build, and two apps that upload at once don't mix theirs.
  const temporary = quote(`${path}.${process.pid}.tmp`);
  // Cut by hand, since the path is the host's and uses slashes even when this computer runs
  // Windows.
  const folder = quote(path.slice(0, path.lastIndexOf("/")));
  // The input reaches cat through stdin. Each `&&` stops at the first failure, so a partial or not
  // yet executable file isn't moved to the final name.
  const { code, stderr } = await remoteRun(
    shell,
    `mkdir -p ${folder} && cat > ${temporary} && chmod 755 ${temporary} && mv ${temporary} ${quote(path)}`,
    { input, timeoutMs: UPLOAD_TIMEOUT_MS },
  );
  if (code !== 0) {
    throw new SshError(`Uploading the runner to ${shell.label} failed: ${stderr.trim()}`);
  }
}
