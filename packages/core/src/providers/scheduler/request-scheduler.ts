import { adapterOperations } from "../adapter-operations.ts";
import type {
  ChatRequest,
  ModelAdapter,
  QueueOptions,
  ServerLimits,
  StreamEvent,
} from "../model-adapter.ts";
import { HEAD_START_MS, type QueueTicket, ServerQueue, tell } from "./server-queue.ts";

type Limits = () => ServerLimits;
type Release = () => void;

/** Lets every model request, job and sub-agent wait for its turn on its model server. */
export class RequestScheduler {
  readonly #servers = new Map<string, ServerQueue>();
  readonly #now: () => number;
  #lastSeq = 0;

  constructor(now: () => number = Date.now) {
    this.#now = now;
  }

  /** The same adapter, but its streams wait for a slot. Everything else goes through at once. */
  wrap(adapter: ModelAdapter, server: string, limits: Limits): ModelAdapter {
    return {
      ...adapterOperations(adapter),
      stream: (request) => this.#stream(adapter, server, limits, request),
    };
  }

  /**
   * A slot for a job that is no stream. It counts as running its model until it is released.
   * Rejects with the signal's reason when that comes first.
   */
  async hold(
    server: string,
    limits: Limits,
    model: string,
    signal: AbortSignal,
    options: Omit<QueueOptions, "timeoutMs"> = {},
  ): Promise<Release> {
    const queue = this.#queue(server, limits);
    const ticket = await this.#wait(queue.waiting, () => queue.admit(), model, signal, options);
    return once(() => queue.ended(ticket));
  }

  /** A turn for a sub-agent: no more of them work at once than the server answers requests. */
  async agentTurn(
    server: string,
    limits: Limits,
    signal: AbortSignal,
    onWait?: QueueOptions["onWait"],
  ): Promise<Release> {
    const queue = this.#queue(server, limits);
    const options = { priority: "subagent", onWait } as const;
    await this.#wait(queue.agents.waiting, () => queue.admitAgents(), "", signal, options);
    return once(() => queue.agentEnded());
  }

  /** Null for a server that nothing was ever sent to. */
  load(server: string): { running: number; queued: number; agents: number } | null {
    const queue = this.#servers.get(server);
    if (!queue) return null;
    return {
      running: queue.runningCount,
      queued: queue.waiting.size,
      agents: queue.agents.active,
    };
  }

  async *#stream(
    adapter: ModelAdapter,
    server: string,
    limits: Limits,
    request: ChatRequest,
  ): AsyncGenerator<StreamEvent, void, undefined> {
    const { timeoutMs, ...options } = request.queue ?? {};
    let release: Release;
    try {
      release = await this.hold(server, limits, request.model, request.signal, {
        ...options,
        exclusive: false,
      });
    } catch (failure) {
      if (!request.signal.aborted) throw failure;
      yield { type: "finish", reason: "aborted" };
      return;
    }
    try {
      yield* adapter.stream(timeoutMs ? limitedTo(timeoutMs, request) : request);
    } finally {
      release();
    }
  }

  #queue(server: string, limits: Limits): ServerQueue {
    const known = this.#servers.get(server);
    if (known) {
      known.limits = limits;
      return known;
    }
    const queue = new ServerQueue(limits);
    this.#servers.set(server, queue);
    return queue;
  }

  /** Resolves with the ticket once `admit` has started it. */
  #wait(
    waiting: Set<QueueTicket>,
    admit: () => void,
    model: string,
    signal: AbortSignal,
    { priority = "foreground", onWait, onStart, owner, exclusive }: QueueOptions,
  ): Promise<QueueTicket> {
    const { promise, resolve, reject } = Promise.withResolvers<QueueTicket>();
    if (signal.aborted) {
      reject(signal.reason);
      return promise;
    }
    const cancel = () => {
      waiting.delete(ticket);
      tell(ticket, null);
      reject(signal.reason);
      admit();
    };
    this.#lastSeq += 1;
    const ticket: QueueTicket = {
      model,
      at: this.#now() + HEAD_START_MS[priority],
      seq: this.#lastSeq,
      owner,
      exclusive,
      onWait,
      ahead: null,
      start: () => {
        signal.removeEventListener("abort", cancel);
        tell(ticket, null);
        onStart?.();
        resolve(ticket);
      },
    };
    signal.addEventListener("abort", cancel, { once: true });
    waiting.add(ticket);
    admit();
    return promise;
  }
}

function limitedTo(timeoutMs: number, request: ChatRequest): ChatRequest {
  const signal = AbortSignal.any([request.signal, AbortSignal.timeout(timeoutMs)]);
  return { ...request, signal };
}

function once(task: () => void): () => void {
  let done = false;
  return () => {
    if (done) return;
    done = true;
    task();
  };
}
