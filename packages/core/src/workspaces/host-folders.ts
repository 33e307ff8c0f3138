import { posix } from "node:path";
import { pathOps } from "../fs/path-ops.ts";
import { messageOf } from "../message-of.ts";
import type { RunnerClient } from "./runner-client.ts";
import type { HostTarget, RunnerConnector } from "./runner-connector.ts";
import { WorkspaceError } from "./workspace-error.ts";

/** People browse one folder after another. */
const KEPT_MS = 60_000;

interface Browser {
  readonly runner: Promise<RunnerClient>;
  end?: NodeJS.Timeout;
}

/** Lists and makes folders on SSH hosts, before any of them is the person's. */
export class HostFolders {
  readonly #connect: RunnerConnector["connect"];
  /** By person and way to the host. */
  readonly #browsers = new Map<string, Browser>();

  constructor(connect: RunnerConnector["connect"]) {
    this.#connect = connect;
  }

  /** Fills the home folder in for the `~` that people begin a path with. */
  async path(target: HostTarget, typed: string): Promise<string> {
    if (!/^~(\/|$)/.test(typed)) return typed;
    const { info } = await this.runner(target);
    return posix.join(info.home, typed.slice(1));
  }

  async list(
    target: HostTarget,
    wanted: string,
  ): Promise<{ readonly path: string; readonly home: string; readonly dirs: string[] }> {
    const runner = await this.runner(target);
    const { home } = runner.info;
    const path = pathOps("posix").absolute(await this.path(target, wanted.trim() || "~"), home);
    try {
      const listing = { path, depth: 1, respectGitignore: false };
      const { entries } = await runner.call("fs.list", listing);
      const shown = entries.filter(({ type, name }) => type === "dir" && !name.startsWith("."));
      const dirs = shown.map(({ name }) => name).sort((a, b) => a.localeCompare(b));
      return { path, home, dirs };
    } catch (error) {
      throw failure(`open ${path}`, target, error);
    }
  }

  /** Answers the new folder's path. */
  async make(target: HostTarget, parent: string, wantedName: string): Promise<string> {
    const name = wantedName.trim();
    if (["", ".", ".."].includes(name) || /[/\\\0]/.test(name)) {
      throw new WorkspaceError("Use a folder name without slashes.");
    }
    const folder = await this.path(target, parent);
    if (!posix.isAbsolute(folder)) {
      throw new WorkspaceError("The folder to create it in must be an absolute path.");
    }
    const path = posix.join(folder, name);
    const runner = await this.runner(target);
    try {
      await runner.call("fs.mkdir", { path, recursive: false });
      return path;
    } catch (error) {
      throw failure(`create ${path}`, target, error);
    }
  }

  /** A runner that reaches the whole host, for a minute after its last use. */
  runner(target: HostTarget): Promise<RunnerClient> {
    const key = [target.userId, target.deviceId, target.host].join(" ");
    const known = this.#browsers.get(key);
    if (known) {
      known.end?.refresh();
      return known.runner;
    }
    const forget = () => {
      clearTimeout(browser.end);
      if (this.#browsers.get(key) === browser) this.#browsers.delete(key);
    };
    const runner = this.#connect({ ...target, root: "/" }).then((client) => {
      // Not earlier: the person may first have to answer what `ssh` asks.
      browser.end = setTimeout(() => {
        forget();
        client.shutdown();
      }, KEPT_MS).unref();
      return client;
    });
    const browser: Browser = { runner };
    this.#browsers.set(key, browser);
    runner.then(({ exited }) => exited).then(forget, forget);
    return runner;
  }
}

function failure(what: string, { host }: HostTarget, error: unknown): WorkspaceError {
  return new WorkspaceError(`Can't ${what} on ${host}: ${messageOf(error)}`, { cause: error });
}
