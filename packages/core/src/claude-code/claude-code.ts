/*
 * Turns a chat request into a stream of events by running the command-line program, and looks
 * after that program's installation, sign-ins and model list. A user id is first mapped to a
 * scope, which holds the sign-in and the runs: one for everybody on a desktop, separate ones on a
 * server. A chat hands its scope the request, the launch settings and a new queue, then yields
 * what arrives in that queue. The tool bridge, learned windows and model list are shared by all
 * scopes. Chats, model lists, status and sign-in first wait for the data folder that the
 * constructor begins to create.
 */
import { mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import type { ClaudeCodeStatus, Effort, PlanUsage } from "@velmora/protocol/models";
import { EventQueue } from "../event-queue.ts";
import { messageOf } from "../message-of.ts";
import { providerEffort } from "../providers/known-models/provider-efforts.ts";
import { systemText } from "../providers/message-content.ts";
import type { AdapterDeps, ChatRequest, StreamEvent } from "../providers/model-adapter.ts";
import { PROVIDERS_FIX } from "../providers/provider-errors.ts";
import { ClaudeCodeAuth } from "./claude-code-auth.ts";
import { ClaudeCodeBinary } from "./claude-code-binary.ts";
import { type ClaudeCodeRun, IDLE_MS } from "./claude-code-run.ts";
import { cliEnvironment } from "./cli-environment.ts";
import { LearnedWindows, type ModelWindow } from "./learned-windows.ts";
import { type CliModel, listCliModels } from "./list-cli-models.ts";
import { Scope } from "./scope.ts";
import { type Environment, type StartProcess, startProcess } from "./start-process.ts";
import { ToolBridge } from "./tool-bridge.ts";

const MODELS_KEPT_MS = 10 * 60 * 1000;

export interface ClaudeCodeDeps {
  /** Everything that the service keeps is in here. */
  readonly dir: string;
  readonly fetch: typeof fetch;
  readonly env: Environment;
  /** A desktop's own backend has one person, whose browser a sign-in may open. */
  readonly desktop: boolean;
  readonly readBlob: AdapterDeps["readBlob"];
  readonly log?: (message: string) => void;
  readonly spawn?: StartProcess;
  readonly idleMs?: number;
  readonly now?: () => number;
}

/**
 * The window fields are optional because a model about which nothing was learned yet is listed
 * without them.
 */
export type ClaudeCodeModel = CliModel & Partial<ModelWindow>;

/**
 * Has Claude answer through its own command-line program, which uses the plan of the person who is
 * signed in to it. Every process of that program belongs to this service.
 */
export class ClaudeCode {
  readonly #deps: ClaudeCodeDeps;
  readonly #spawn: StartProcess;
  readonly #now: () => number;
  readonly #log: (message: string) => void;
  readonly #binary: ClaudeCodeBinary;
  readonly #learned: LearnedWindows;
  readonly #bridge = new ToolBridge();
  /**
   * Keyed by the name that `scope` derives from the user id. An entry stays until `forget` removes
   * it, so sign-in state and runs carry over from call to call.
   */
  readonly #scopes = new Map<string, Scope>();
  readonly #ready: Promise<unknown>;
  /**
   * One list for all people. It stays undefined until the program has named at least one model,
   * and a finished install clears it.
   */
  #models: { readonly at: number; readonly list: readonly CliModel[] } | undefined;

  constructor(deps: ClaudeCodeDeps) {
    const { dir, fetch, env, spawn = startProcess, now = Date.now, log = () => {} } = deps;
    this.#deps = deps;
    this.#spawn = spawn;
    this.#now = now;
    this.#log = log;
    this.#binary = new ClaudeCodeBinary({ dir: join(dir, "bin"), fetch, env });
    this.#learned = new LearnedWindows(join(dir, "models.json"));
    // Without the folder, what needs it fails and tells why.
    this.#ready = mkdir(dir, { recursive: true }).catch(() => {});
  }

  /** Ends after exactly one `finish`. */
  async *stream(
    userId: string | null,
    request: ChatRequest,
    readBlob = this.#deps.readBlob,
  ): AsyncGenerator<StreamEvent, void, undefined> {
    await this.#ready;
    const { signal } = request;
    const program = await this.#binary.path();
    if (!program) {
      yield NOT_INSTALLED;
      return;
    }
    // The request may have been given up during the awaits above; checking here avoids starting a
    // run for nothing.
    if (signal.aborted) {
      yield cancelled(signal);
      return;
    }
    const sink = new EventQueue<StreamEvent>();
    let run: ClaudeCodeRun;
    try {
      const scope = await this.#openScope(userId);
      const launch = {
        program: program.path,
        model: request.model,
        system: systemText(request.system),
        tools: request.tools ?? [],
        effort: this.#effortOf(request),
      };
      run = await scope.begin({ request, launch, readBlob, sink });
    } catch (error) {
      yield notStarted(error);
      return;
    }
    // Dropping the run comes first, then the closing event is queued, so the loop below still
    // receives a `finish` before the queue ends.
    const abort = () => {
      run.drop();
      sink.push(cancelled(signal));
      sink.end();
    };
    signal.addEventListener("abort", abort, { once: true });
    // A signal that was aborted while `begin` was pending doesn't fire its event again for a late
    // listener, so that case is handled by hand.
    if (signal.aborted) abort();
    try {
      for await (const event of sink) {
        yield event;
        if (event.type === "finish") return;
      }
    } finally {
      // Reached after a `finish`, after an error, and also when the consumer stops reading early.
      // Without it the listener would stay on a signal that may outlive this stream, and the run
      // would keep its tie to a queue nobody reads.
      signal.removeEventListener("abort", abort);
      run.detach(sink);
    }
  }

  /** How each person's sign-in is kept apart. */
  scope(userId: string | null): Scope {
    const isShared = this.#deps.desktop || userId === null;
    // The name becomes a folder, so whatever isn't a letter, digit, underscore or hyphen turns
    // into an underscore: "a@b" gives "u-a_b". The prefix keeps a user whose id is "local" apart
    // from the shared scope.
    const name = isShared ? "local" : `u-${userId.replace(/[^\w-]/g, "_")}`;
    const known = this.#scopes.get(name);
    if (known) return known;
    const dir = join(this.#deps.dir, "people", name);
    // Built anew at each call, unlike the folder, which is fixed for the scope.
    const env = () => this.envFor(dir);
    const spawn = this.#spawn;
    const now = this.#now;
    const auth = new ClaudeCodeAuth({
      spawn,
      program: async () => (await this.#binary.path())?.path,
      cwd: this.#deps.dir,
      env,
      browser: this.#deps.desktop,
      now,
    });
    const scope = new Scope({
      dir,
      auth,
      spawn,
      env,
      now,
      bridge: this.#bridge,
      idleMs: this.#deps.idleMs ?? IDLE_MS,
      log: this.#log,
      learn: (modelUsage) => void this.learn(modelUsage),
    });
    this.#scopes.set(name, scope);
    return scope;
  }

  /** On a server everybody has a sign-in of their own. */
  get perPerson(): boolean {
    return !this.#deps.desktop;
  }

  envFor(configDir: string): Environment {
    return cliEnvironment(this.#deps.env, configDir);
  }

  /** The program's models, with what was learned about them; none while it isn't installed. */
  async listModels(userId: string | null, signal?: AbortSignal): Promise<ClaudeCodeModel[]> {
    await this.#ready;
    const learned = await this.learnedWindows();
    const list = this.#recentModels ?? (await this.#askForModels(userId, signal));
    // Learned values are spread last and so win over fields of the same name from the program. For
    // a model without any, spreading undefined adds nothing.
    return list.map((model) => ({ ...model, ...learned.get(model.id) }));
  }

  learn(modelUsage: unknown): Promise<void> {
    return this.#learned.learn(modelUsage);
  }

  learnedWindows(): Promise<ReadonlyMap<string, ModelWindow>> {
    return this.#learned.all();
  }

  planUsage(userId: string | null): PlanUsage | null {
    return this.scope(userId).planUsage;
  }

  /** @param fresh asks the program who is signed in, even when it was just asked */
  async status(userId: string | null, fresh = false): Promise<Omit<ClaudeCodeStatus, "perPerson">> {
    await this.#ready;
    const program = await this.#binary.status();
    const signIn = program.installed
      ? await this.scope(userId).auth.status(fresh)
      : { signedIn: false };
    // Sign-in fields override the program's own, but an error of the installation is put back on
    // top, so it isn't hidden by one from the sign-in.
    return { ...program, ...signIn, ...(program.error && { error: program.error }) };
  }

  /**
   * Starts the download; the status tells how it goes.
   * @param update takes the newest version even when one is installed
   */
  install(update = false): void {
    // Nothing is awaited, so the caller gets control back at once and a failure ends up in the
    // log. On success the model list is dropped, since another version may offer other models.
    this.#binary.install(update).then(
      () => {
        this.#models = undefined;
      },
      (error: unknown) => this.#log(`Claude Code could not be installed: ${messageOf(error)}`),
    );
  }

  async signIn(userId: string | null): Promise<Omit<ClaudeCodeStatus, "perPerson">> {
    await this.#ready;
    const { auth } = await this.#openScope(userId);
    await auth.signIn();
    return this.status(userId);
  }

  submitCode(userId: string | null, code: string): void {
    this.scope(userId).auth.submitCode(code);
  }

  cancelSignIn(userId: string | null): void {
    this.scope(userId).auth.cancel();
  }

  async signOut(userId: string | null): Promise<void> {
    const scope = this.scope(userId);
    // Runs are dropped before the sign-out, so none goes on working with a sign-in that is being
    // removed.
    scope.dropRuns();
    await scope.auth.signOut();
  }

  /** The person's account is gone: signs them out and removes what the program kept for them. */
  async forget(userId: string): Promise<void> {
    // On a desktop, one sign-in serves everybody.
    if (this.#deps.desktop) return;
    const scope = this.scope(userId);
    scope.dropRuns();
    await scope.auth.signOut();
    // `force` lets this succeed when the folder was never created. Should the removal fail, the
    // error reaches the caller and the scope stays in the map.
    await rm(scope.dir, { recursive: true, force: true, maxRetries: 5 });
    // Compares the scope itself, so the entry is found without deriving its name again. Deleting
    // from a Map while looping over it is allowed.
    for (const [name, known] of this.#scopes) if (known === scope) this.#scopes.delete(name);
  }

  /** Ends every process. */
  close(): void {
    for (const scope of this.#scopes.values()) {
      scope.auth.cancel();
      scope.dropRuns();
    }
    this.#bridge.close();
  }

  async #openScope(userId: string | null): Promise<Scope> {
    const scope = this.scope(userId);
    // `scope` only builds the object; the folder has to exist before the program is run with it.
    await mkdir(scope.dir, { recursive: true });
    return scope;
  }

  get #recentModels(): readonly CliModel[] | undefined {
    const models = this.#models;
    // A list fetched at 0 ms still counts at 599,999 ms and no longer at 600,000 ms.
    return models && this.#now() - models.at < MODELS_KEPT_MS ? models.list : undefined;
  }

  async #askForModels(userId: string | null, signal?: AbortSignal): Promise<readonly CliModel[]> {
    const program = await this.#binary.path();
    if (!program) return [];
    const scope = await this.#openScope(userId);
    const options = { cwd: this.#deps.dir, env: this.envFor(scope.dir) };
    const list = await listCliModels(this.#spawn, program.path, options, signal);
    // An empty answer isn't kept, so the next call asks again instead of showing no models for ten
    // minutes.
    if (list.length > 0) this.#models = { at: this.#now(), list };
    return list;
  }

  /** The level that the model takes; null where it takes none. */
  #effortOf({ model, effort }: { model: string; effort?: Effort | null }): string | null {
    if (!effort) return null;
    const level = providerEffort(effort);
    // Reads the kept list whatever its age, because starting the program just to check a level
    // would delay the chat. While the model isn't in it, the level is passed on unchecked; a
    // listed model that lacks the level gets null.
    const known = this.#models?.list.find(({ id }) => id === model);
    return !known || known.effortLevels.includes(level) ? level : null;
  }
}

const NOT_INSTALLED: StreamEvent = {
  type: "finish",
  reason: "error",
  error: {
    code: "provider_auth",
    message: "Claude Code is not installed yet. Add it under Settings › Providers.",
    fix: PROVIDERS_FIX,
    retryable: false,
  },
};

/**
 * Covers failures while opening the scope or beginning the run. They end the stream as an event
 * rather than an exception, and the request may be tried again.
 */
function notStarted(error: unknown): StreamEvent {
  const message = `Claude Code could not be started: ${messageOf(error)}`;
  return {
    type: "finish",
    reason: "error",
    error: { code: "provider_error", message, retryable: true },
  };
}

function cancelled({ reason }: AbortSignal): StreamEvent {
  // `AbortSignal.timeout` gives a reason with this name. It's reported as an error that can be
  // retried, while any other reason counts as a plain cancellation without an error.
  const timedOut = reason instanceof Error && reason.name === "TimeoutError";
  if (!timedOut) return { type: "finish", reason: "aborted" };
  const message = "Claude took too long to respond";
  return {
    type: "finish",
    reason: "error",
    error: { code: "provider_timeout", message, retryable: true },
  };
}
