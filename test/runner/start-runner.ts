import { chmod, cp, mkdir, mkdtemp, realpath, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { type LineChannel, processChannel } from "@velmora/core/workspaces/line-channel";
import {
  hostRunnerBinary,
  RunnerClient,
  spawnRunner,
} from "@velmora/core/workspaces/runner-client";
import {
  type RunnerMethod,
  type RunnerParams,
  type RunnerResult,
  runnerMethods,
} from "@velmora/protocol/runner";
import { vi } from "vitest";
import { buildRunner } from "../../packages/runner/scripts/build.ts";

/** The ways in which a runner is reached; each test of its methods runs over all of them. */
export const reaches = ["a child process", "ssh"] as const;
export type Reach = (typeof reaches)[number];

/** A folder with a blank and a quote in its name, a folder outside it, and a runner for the first. */
export class RunnerFixture {
  readonly folder: string;
  readonly root: string;
  readonly outside: string;
  client!: RunnerClient;
  readonly #reach: Reach;
  readonly #home: string;

  static async start(reach: Reach): Promise<RunnerFixture> {
    const folder = await realpath(await mkdtemp(join(tmpdir(), "runner-test-")));
    const fixture = new RunnerFixture(folder, reach);
    await buildRunner(join(folder, "builds"));
    await mkdir(fixture.root);
    await mkdir(fixture.outside);
    await mkdir(fixture.#home);
    fixture.client = await RunnerClient.connect(await fixture.channel());
    return fixture;
  }

  private constructor(folder: string, reach: Reach) {
    this.folder = folder;
    this.root = join(folder, "it's my work");
    this.outside = join(folder, "outside");
    this.#home = join(folder, "home");
    this.#reach = reach;
  }

  /** A link to a runner of its own. */
  async channel(): Promise<LineChannel> {
    // What the machine's own shells run at their start may take long, or not bear being killed.
    const env = { ...process.env, HOME: this.#home };
    const binaryPath = hostRunnerBinary(join(this.folder, "builds"));
    if (this.#reach === "a child process")
      return spawnRunner({ binaryPath, roots: [this.root], env });
    // On a host the runner stands alone, and whatever the person keeps there lies above it.
    const uploaded = join(this.#home, "velmora-runner");
    await cp(binaryPath, uploaded);
    await writeFile(join(this.#home, "package.json"), '{ "type": "module" }');
    const ssh = await this.#fakeSsh();
    const root = this.root.replaceAll("'", "'\\''");
    const command = `'${uploaded}' --stdio --root '${root}'`;
    return processChannel(ssh, ["-o", "BatchMode=yes", "devbox", command], { env });
  }

  /** Calls the runner and checks its answer's shape, which nobody does in production. */
  async call<Method extends RunnerMethod>(
    method: Method,
    params: RunnerParams<Method>,
    signal?: AbortSignal,
  ): Promise<RunnerResult<Method>> {
    const result = await this.client.call(method, params, { signal });
    runnerMethods[method].result.parse(result);
    return result;
  }

  async write(files: Readonly<Record<string, string | Buffer>>): Promise<void> {
    for (const [name, content] of Object.entries(files)) {
      const path = join(this.root, name);
      await mkdir(dirname(path), { recursive: true });
      await writeFile(path, content);
    }
  }

  async stop(): Promise<void> {
    await this.client.shutdown();
    await rm(this.folder, { recursive: true, force: true });
  }

  /** Runs the command here, its output through a pipe as the network would be. */
  async #fakeSsh(): Promise<string> {
    const path = join(this.folder, "ssh");
    const script = `#!/bin/sh
while [ "$1" = -o ]; do shift 2; done
sh -c "$2" | cat
`;
    await writeFile(path, script);
    await chmod(path, 0o755);
    return path;
  }
}

/** Waits for something that other processes bring about. */
export const until = (check: () => boolean | Promise<boolean>): Promise<boolean> =>
  vi.waitUntil(check, 15_000);

/** A command that writes to a file until it is killed, which `isWorking` sees. */
export const working = (file: string) => `while :; do echo >> ${file}; sleep 0.02; done`;

export async function isWorking(path: string): Promise<boolean> {
  const size = async () => (await stat(path).catch(() => null))?.size ?? 0;
  const before = await size();
  await sleep(300);
  return (await size()) > before;
}
