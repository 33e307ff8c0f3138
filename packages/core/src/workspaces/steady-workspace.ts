import type { RunnerEvents } from "@velmora/protocol/runner";
import { Listeners } from "../listeners.ts";
import type { LiveRunner } from "./live-runner.ts";
import type { RunnerClient } from "./runner-client.ts";
import type { Sandbox, Workspace, WorkspaceRunner } from "./workspace.ts";
import type { WorkspaceRow } from "./workspace-repo.ts";

type EventName = keyof RunnerEvents;

/**
 * A folder as sessions hold it. Each call goes to whichever runner serves the folder at that moment,
 * so a runner that ends in the middle of a long turn costs that turn one call at most.
 */
export class SteadyWorkspace implements Workspace {
  readonly id: string;
  readonly kind: Workspace["kind"];
  readonly host: string | null;
  readonly deviceId: string | null;
  readonly sandbox?: Sandbox;
  readonly runner: WorkspaceRunner;
  trusted: boolean;
  root: string;
  home = "";
  os = "";
  shell = "";
  pathSep = "";

  readonly #serving: (signal?: AbortSignal) => Promise<LiveRunner>;
  readonly #listeners = new Map<EventName, Listeners<unknown>>();
  /** The runner of the last call, which is the one that is listened to. */
  #current: RunnerClient;

  constructor(
    { id, kind, host, deviceId, trusted, root }: WorkspaceRow,
    live: LiveRunner,
    sandbox: Sandbox | null,
    /** The runner of the moment; a new one is started where there is none. */
    serving: (signal?: AbortSignal) => Promise<LiveRunner>,
  ) {
    this.id = id;
    this.kind = kind;
    this.host = host;
    this.deviceId = deviceId;
    this.trusted = trusted;
    this.root = root;
    if (sandbox) this.sandbox = sandbox;
    this.#serving = serving;
    this.#current = live.client;
    this.take(live);

    const current = () => this.#current;
    this.runner = {
      call: async (method, params, options) => {
        const serving = await this.#follow(options?.signal);
        return serving.call(method, params, options);
      },
      on: (event, listener) => this.#listen(event, listener),
      get info() {
        return current().info;
      },
      get exited() {
        return current().exited;
      },
    };
  }

  readonly shellFor = async (sessionId: string): Promise<string> => {
    const live = await this.#follow();
    return live.shellFor(sessionId);
  };

  /** Takes over what the runner says of its machine. */
  take({ client }: LiveRunner): void {
    const { roots, home, os, shell, pathSep } = client.info;
    this.root = roots[0] ?? this.root;
    Object.assign(this, { home, os, shell, pathSep });
  }

  async #follow(signal?: AbortSignal): Promise<LiveRunner> {
    const live = await this.#serving(signal);
    if (live.client !== this.#current) {
      this.#current = live.client;
      for (const event of this.#listeners.keys()) this.#hear(event);
    }
    return live;
  }

  #listen<Event extends EventName>(
    event: Event,
    listener: (params: RunnerEvents[Event]) => void,
  ): () => void {
    let listeners = this.#listeners.get(event);
    if (!listeners) {
      listeners = new Listeners();
      this.#listeners.set(event, listeners);
      this.#hear(event);
    }
    return listeners.add(listener as (params: unknown) => void);
  }

  #hear(event: EventName): void {
    this.#current.on(event, (params) => this.#listeners.get(event)?.tell(params));
  }
}
