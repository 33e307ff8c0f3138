import { LiveRunner } from "./live-runner.ts";
import type { RunnerClient } from "./runner-client.ts";
import type { WorkspaceRow } from "./workspace-repo.ts";

/** One runner for each open folder, which all its sessions share. */
export class LiveRunners {
  readonly #connect: (folder: WorkspaceRow) => Promise<RunnerClient>;
  /** By folder. Callers that come together wait for one start. */
  readonly #starts = new Map<string, Promise<LiveRunner>>();

  constructor(connect: (folder: WorkspaceRow) => Promise<RunnerClient>) {
    this.#connect = connect;
  }

  /** The folder's runner, or a new one when it has none that serves. */
  async running(folder: WorkspaceRow): Promise<LiveRunner> {
    const known = this.#starts.get(folder.id);
    if (!known) return this.#start(folder);
    const live = await known;
    if (live.isServing) return live;
    // Others who waited may have replaced it already.
    this.#forget(folder.id, known);
    return this.running(folder);
  }

  /** Ends the folder's runner, if it has one. */
  async release(id: string): Promise<void> {
    const start = this.#starts.get(id);
    if (!start) return;
    this.#forget(id, start);
    const live = await start.catch(() => null);
    await live?.release();
  }

  #start(folder: WorkspaceRow): Promise<LiveRunner> {
    const start = this.#connect(folder).then((client) => new LiveRunner(client));
    this.#starts.set(folder.id, start);
    const forget = () => this.#forget(folder.id, start);
    start.then(({ client }) => client.exited).then(forget, forget);
    return start;
  }

  #forget(id: string, start: Promise<LiveRunner>): void {
    if (this.#starts.get(id) === start) this.#starts.delete(id);
  }
}
