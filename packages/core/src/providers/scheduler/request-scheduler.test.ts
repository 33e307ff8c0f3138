/*
 * Checks the order in which a `RequestScheduler` starts work, what waiting requests are told, and
 * how a wrapped adapter's streams take and free their slots. The ordering tests use `trial`, whose
 * clock moves only when a test says so, and compare the names of started jobs. The stream tests
 * use real timers and `SlowAdapter`, which stays open until its signal fires. The last two check
 * how addresses are classed and named.
 */
import { setImmediate as settle } from "node:timers/promises";
import { expect, test } from "vitest";
import type { ChatRequest, ModelAdapter, QueueOptions, StreamEvent } from "../model-adapter.ts";
import { defaultLimits, isLocalServer, serverName } from "../model-server.ts";
import { RequestScheduler } from "./request-scheduler.ts";

const GPU = "http://gpu:11434";
const oneModel = (parallel: number) => () => ({ parallel, modelsAtOnce: 1 });

/** A server that notes in which order named jobs start, at times that the test sets. */
function trial(limits = oneModel(1)) {
  let now = 0;
  const scheduler = new RequestScheduler(() => now);
  const started: string[] = [];
  const releases = new Map<string, () => void>();
  return {
    scheduler,
    started,
    // The clock is set before `hold`, which reads it at once to fix the ticket's place. `hold`
    // isn't awaited, since a job that has to wait would block the test; `settle` gives one that
    // may start the time to be noted.
    async ask(at: number, name: string, model: string, options: QueueOptions = {}) {
      now = at;
      const { signal } = new AbortController();
      void scheduler.hold(GPU, limits, model, signal, options).then((release) => {
        started.push(name);
        releases.set(name, release);
      });
      await settle();
    },
    // The release stays in the map, so ending a job twice calls the same function twice. A job
    // that hasn't started has none, and nothing happens.
    async end(name: string) {
      releases.get(name)?.();
      await settle();
    },
  };
}

// At first "other" has the two of s1 ahead and "last" has three. "same" has only its own session
// ahead, which counts as no wait, so it hears nothing, not even the closing null.
test("a waiting request hears how many others are ahead, but not those of its own session", async () => {
  const { ask, end, started } = trial();
  const heard = { same: [] as unknown[], other: [] as unknown[], last: [] as unknown[] };
  await ask(0, "first", "a", { owner: "s1" });
  await ask(1, "same", "a", { owner: "s1", onWait: (ahead) => heard.same.push(ahead) });
  await ask(2, "other", "a", { owner: "s2", onWait: (ahead) => heard.other.push(ahead) });
  await ask(3, "last", "a", { onWait: (ahead) => heard.last.push(ahead) });
  await end("first");
  await end("first"); // A second release must not free somebody else's slot.
  expect(started).toEqual(["first", "same"]);
  await end("same");
  await end("other");
  expect(heard).toEqual({ same: [], other: [2, 1, null], last: [3, 2, 1, null] });
});

// Urgent requests are placed 60 seconds early. One that comes at 50,000 stands at -10,000, before
// "normal" at 0; one that comes at 70,000 stands at 10,000, after it.
test.each([
  [50_000, ["running", "urgent", "normal"]],
  [70_000, ["running", "normal", "urgent"]],
])("an urgent request that comes %i ms later starts in this order", async (later, order) => {
  const { ask, end, started } = trial();
  await ask(0, "running", "a");
  await ask(0, "normal", "a");
  await ask(later, "urgent", "a", { priority: "urgent" });
  for (const name of order) await end(name);
  expect(started).toEqual(order);
});

// "b" is the head but can't start while model "a" runs. "a2" is exactly 30,000 ms behind it and
// may pass; "a3" is one millisecond too late, and waits for "b" although a slot is free.
test("requests for the loaded model go first, but only those close behind the head", async () => {
  const { ask, end, started } = trial(oneModel(2));
  await ask(0, "a1", "a");
  await ask(0, "b", "b");
  await ask(30_000, "a2", "a");
  await ask(30_001, "a3", "a");
  expect(started).toEqual(["a1", "a2"]);
  await end("a1");
  expect(started).toEqual(["a1", "a2"]);
  await end("a2");
  expect(started).toEqual(["a1", "a2", "b"]);
  await end("b");
  expect(started).toEqual(["a1", "a2", "b", "a3"]);
});

test("an exclusive job waits for everybody, and everybody for it", async () => {
  const { ask, end, started } = trial(oneModel(4));
  await ask(0, "chat", "a");
  await ask(0, "image", "image:x", { exclusive: true });
  // More than 30 seconds behind the image job, or its loaded model would let it pass.
  await ask(40_000, "next", "a");
  expect(started).toEqual(["chat"]);
  await end("chat");
  expect(started).toEqual(["chat", "image"]);
  await end("image");
  expect(started).toEqual(["chat", "image", "next"]);
});

// A limit of 0 still lets one sub-agent work. Its turn takes no request slot, which is why
// `running` stays 0.
test("as many sub-agents work as the server answers requests, the others are told their place", async () => {
  const scheduler = new RequestScheduler(() => 0);
  const { signal } = new AbortController();
  const heard: unknown[] = [];
  const release = await scheduler.agentTurn(GPU, oneModel(0), signal);
  const second = scheduler.agentTurn(GPU, oneModel(0), signal, (ahead) => heard.push(ahead));
  expect(scheduler.load(GPU)).toEqual({ running: 0, queued: 0, agents: 1 });
  release();
  await second;
  expect(heard).toEqual([1, null]);
  expect(scheduler.load("http://other")).toBeNull();
});

const hello: StreamEvent = { type: "text", delta: "Hello" };

/** An adapter that streams two events, and ends as `aborted` when its signal fires before. */
class SlowAdapter implements ModelAdapter {
  readonly type = "ollama";
  readonly #asked: ChatRequest[] = [];

  listModels = async () => [];
  health = async () => ({ ok: true, latencyMs: 1, warnings: [] });

  /**
   * Tells how many streams were asked for, so that a test can see whether a request got this far.
   */
  async countTokens() {
    return this.#asked.length;
  }

  async *stream(request: ChatRequest): AsyncGenerator<StreamEvent> {
    this.#asked.push(request);
    yield hello;
    // The listener must be in place before the signal fires: an abort that came earlier would
    // never be heard here.
    await new Promise((done) => request.signal.addEventListener("abort", done, { once: true }));
    const { name } = request.signal.reason;
    yield { type: "text", delta: name };
  }
}

function request(options: QueueOptions = {}, signal = new AbortController().signal): ChatRequest {
  return { model: "a", system: [], messages: [], maxOutputTokens: 1, signal, queue: options };
}

test("a stream takes a slot until its reader stops, and its time limit begins with the slot", async () => {
  const scheduler = new RequestScheduler();
  const bare = new SlowAdapter();
  const adapter = scheduler.wrap(bare, GPU, oneModel(1));
  const first = adapter.stream(request())[Symbol.asyncIterator]();
  expect((await first.next()).value).toEqual(hello);

  const waiting: unknown[] = [];
  const reply = (async () => {
    for await (const event of adapter.stream(request({ timeoutMs: 50 }))) waiting.push(event);
  })();
  // Twice the time limit of the second request, which would have run out by now if it had begun
  // with the waiting.
  await new Promise((done) => setTimeout(done, 100));
  expect(waiting).toEqual([]);
  // Stopping the reader runs the generator's `finally`, which frees the only slot. Without this
  // the second stream would never start.
  await first.return?.();
  await reply;
  expect(waiting).toEqual([hello, { type: "text", delta: "TimeoutError" }]);
  expect(scheduler.load(GPU)).toEqual({ running: 0, queued: 0, agents: 0 });
});

test("a request that is cancelled while it waits never reaches the provider", async () => {
  const scheduler = new RequestScheduler();
  const adapter = scheduler.wrap(new SlowAdapter(), GPU, oneModel(1));
  // Takes the only slot, so that the stream below has to wait.
  const release = await scheduler.hold(GPU, oneModel(1), "a", new AbortController().signal);
  const stop = new AbortController();
  const heard: unknown[] = [];
  const onWait = (ahead: number | null) => heard.push(ahead);
  // A generator does nothing until it is read, so this `next` is what puts the request in the
  // queue.
  const next = adapter.stream(request({ onWait }, stop.signal))[Symbol.asyncIterator]().next();
  await settle();
  stop.abort();
  expect((await next).value).toEqual({ type: "finish", reason: "aborted" });
  expect(heard).toEqual([1, null]);
  expect(await adapter.countTokens?.(request())).toBe(0);
  release();
});

test.each([
  ["http://localhost:8080", true],
  ["http://[::1]:8080", true],
  ["http://192.168.1.20/v1", true],
  ["http://Studio.LOCAL", true],
  ["https://box.tail1234.ts.net", true],
  ["https://api.openai.com", false],
  ["https://8.8.8.8", false],
  ["nonsense", false],
])("%s is a local server: %s", (baseUrl, local) => {
  expect(isLocalServer(baseUrl)).toBe(local);
  expect(defaultLimits(baseUrl).parallel).toBe(local ? 1 : 16);
});

// The scheduler finds a queue by its exact text, so two spellings of one address would otherwise
// get two queues, each with its own limit.
test("an address names the same server however it is written", () => {
  expect(serverName("HTTP://GPU:11434//")).toBe(serverName(GPU));
});
