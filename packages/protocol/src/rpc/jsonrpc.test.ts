/*
 * Checks the JSON-RPC client and server by running them against each other over a linked pair of
 * transports. `connected()` builds both ends with handlers for a small contract and also hands out
 * the raw transports, so a test can go through the client or send hand-made messages. Calls of
 * `notes.wait` stay open until the test settles them, which lets it cancel or disconnect in
 * between. Effects on the other side are looked at after `settled()`, which gives messages and
 * handlers time to run.
 */
import { transportPair } from "@velmora/testkit/transport-pair";
import { expect, test, vi } from "vitest";
import { z } from "zod";
import { Empty } from "./contract-frame.ts";
import { appError, isResponse, type RpcMessage } from "./jsonrpc.ts";
import { createRpcClient } from "./rpc-client.ts";
import { serveRpc } from "./serve-rpc.ts";

/**
 * `notes.unserved` is declared here but gets no handler in `connected()`, so that a gap between
 * contract and handlers is covered too.
 */
const contract = {
  procedures: {
    "notes.count": { input: Empty, output: z.number() },
    "notes.add": {
      input: z.object({ text: z.string().trim().min(1), tag: z.string().default("plain") }),
      output: z.unknown(),
    },
    "notes.clear": { input: Empty, output: z.unknown() },
    "notes.read": { input: Empty, output: z.unknown() },
    "notes.crash": { input: Empty, output: z.unknown() },
    "notes.wait": { input: Empty, output: z.unknown() },
    "notes.unserved": { input: Empty, output: z.unknown() },
  },
  events: { "notes.changed": z.object({ count: z.number() }) },
};

/** A server, a client, and what the server was seen to do. */
function connected() {
  const { client: near, server: far, disconnect } = transportPair();
  const unexpected = vi.fn();
  // One entry for each `notes.wait` that has started, in order of arrival, so `waits[0]` belongs
  // to the first call.
  const waits: { signal: AbortSignal; finish: PromiseWithResolvers<unknown> }[] = [];
  const sent: RpcMessage[] = [];
  const server = serveRpc({
    contract,
    transport: far,
    context: { person: "Ada" },
    onUnexpectedError: unexpected,
    handlers: {
      "notes.count": () => 0,
      "notes.add": (input, { person }) => ({ ...input, person }),
      "notes.clear": () => undefined,
      "notes.read": () => {
        throw appError("not_found", "That note isn’t there anymore.", { fix: "notes" });
      },
      "notes.crash": () => {
        // A plain error plays the part of a bug: its text must reach `onUnexpectedError` but not
        // the caller, who gets a bare "Internal error".
        throw new Error("password=hunter2");
      },
      "notes.wait": (_input, { signal }) => {
        const finish = Promise.withResolvers<unknown>();
        waits.push({ signal, finish });
        return finish.promise;
      },
    },
  });
  const client = createRpcClient(contract, {
    ...near,
    // Records what the client sends before passing it on. Messages that a test sends through
    // `near` directly aren't recorded.
    send: (message) => {
      sent.push(message);
      near.send(message);
    },
  });
  return { near, far, disconnect, server, client, unexpected, waits, sent };
}

const settled = () => new Promise((resolve) => setTimeout(resolve, 5));

test("each request gets the answer that its handler, its input or its name deserves", async () => {
  const { near, unexpected } = connected();
  const answers: unknown[] = [];
  near.onMessage((message) => {
    // Filed by id, so answers may arrive in any order and still line up with `cases`, whose
    // indexes serve as ids.
    if (isResponse(message)) answers[Number(message.id)] = message;
  });
  const unknown = (method: string) => ({
    error: { code: -32601, message: `Unknown method ${method}` },
  });
  // Missing and null params both count as `{}`, unknown keys are dropped, and an undefined result
  // is sent as null, since JSON has no undefined. Ordinary objects inherit `constructor` and
  // `__proto__`, so a careless lookup by name would find them. `$/cancel` with an id is a request,
  // and as such an unknown method.
  const cases: [method: string, params: unknown, answer: object][] = [
    ["notes.count", undefined, { result: 0 }],
    ["notes.count", null, { result: 0 }],
    ["notes.clear", { extra: 1 }, { result: null }],
    [
      "notes.add",
      { text: " hi ", extra: 1 },
      { result: { text: "hi", tag: "plain", person: "Ada" } },
    ],
    [
      "notes.add",
      { text: " " },
      {
        error: {
          code: -32602,
          message: "Invalid params",
          data: { issues: [expect.objectContaining({ path: ["text"] })] },
        },
      },
    ],
    [
      "notes.read",
      {},
      {
        error: {
          code: -32000,
          message: "That note isn’t there anymore.",
          data: { code: "not_found", fix: "notes" },
        },
      },
    ],
    ["notes.crash", {}, { error: { code: -32603, message: "Internal error" } }],
    ...["notes.unserved", "constructor", "__proto__", "$/cancel"].map(
      (name): [string, unknown, object] => [name, {}, unknown(name)],
    ),
  ];
  for (const [id, [method, params]] of cases.entries())
    near.send({ jsonrpc: "2.0", id, method, params });
  await settled();
  expect(answers).toEqual(cases.map(([, , answer], id) => ({ jsonrpc: "2.0", id, ...answer })));
  // Errors made with `appError`, invalid input and unknown methods are ordinary answers, so
  // `notes.crash` alone is reported.
  expect(unexpected.mock.calls).toEqual([["notes.crash", new Error("password=hunter2")]]);
});

test("what is no request gets no answer and leaves both sides working", async () => {
  const { near, far, client } = connected();
  const odd: unknown[] = [
    7,
    null,
    "text",
    [{ jsonrpc: "2.0", id: 1, method: "notes.count" }],
    {},
    { id: 1, method: { toString: 1 } },
    { method: "notes.crash" },
    { method: "$/cancel" },
    { method: "$/cancel", params: 5 },
    { method: "$/cancel", params: { id: 99 } },
    { id: 99, result: 1 },
    { id: 99, error: 5 },
  ];
  const answers = vi.fn();
  const stop = near.onMessage(answers);
  for (const message of odd) {
    near.send(message as RpcMessage);
    far.send(message as RpcMessage);
  }
  await settled();
  // `near` received exactly what `far` sent, so the server answered nothing, not even the array or
  // the `notes.crash` without an id. `flat()` removes one level, the argument list of each call,
  // and leaves the array message whole.
  expect(answers.mock.calls.flat()).toEqual(odd);
  stop();
  await expect(client.call("notes.count", {})).resolves.toBe(0);
});

test("a cancelled call fails at once, and its handler learns of it", async () => {
  const { client, waits, sent, unexpected } = connected();
  const stop = new AbortController();
  const call = client.call("notes.wait", {}, { signal: stop.signal });
  const other = client.call("notes.wait", {});
  await settled();
  stop.abort();
  await expect(call).rejects.toMatchObject({ code: -32800, message: "Cancelled" });
  await settled();
  expect(waits.map(({ signal }) => signal.aborted)).toEqual([true, false]);
  waits[0]?.finish.reject(new Error("stopped"));
  waits[1]?.finish.resolve("done");
  await expect(other).resolves.toBe("done");
  expect(unexpected).not.toHaveBeenCalled();

  sent.length = 0;
  const late = client.call("notes.count", {}, { signal: stop.signal });
  await expect(late).rejects.toMatchObject({ code: -32800 });
  const inTime = new AbortController();
  await client.call("notes.count", {}, { signal: inTime.signal });
  inTime.abort();
  // The two waiting calls took ids 1 and 2, and the call with the aborted signal used up 3 without
  // being sent, hence 4. Nothing follows it, since an abort after the answer must send no
  // `$/cancel`.
  expect(sent).toEqual([{ jsonrpc: "2.0", id: 4, method: "notes.count", params: {} }]);
});

test("a handler that fails after its cancellation answers so, unless it has an answer of its own", async () => {
  const { near, waits } = connected();
  const answers: unknown[] = [];
  near.onMessage((message) => answers.push(message));
  for (const id of ["a", "b", "c"]) near.send({ jsonrpc: "2.0", id, method: "notes.wait" });
  for (const id of ["a", "b", "c"])
    near.send({ jsonrpc: "2.0", method: "$/cancel", params: { id } });
  await settled();
  // Cancelling only signals the handler; the answer waits until it settles. A plain error then
  // becomes "Cancelled", an `appError` keeps its own code and text, and a result is delivered as
  // usual.
  waits[0]?.finish.reject(new Error("stopped"));
  waits[1]?.finish.reject(appError("busy", "Not now."));
  waits[2]?.finish.resolve("finished anyway");
  await settled();
  expect(answers).toMatchObject([
    { id: "a", error: { code: -32800, message: "Cancelled" } },
    { id: "b", error: { code: -32000, message: "Not now." } },
    { id: "c", result: "finished anyway" },
  ]);
});

test("a lost connection ends the waiting calls on both sides; the next ones work", async () => {
  const { client, server, waits, disconnect } = connected();
  const closed = { code: -32603, message: "Connection closed" };
  const calls = [1, 2, 3].map(() => client.call("notes.wait", {}));
  // Collected before the disconnect, so the rejections have a listener when they happen; otherwise
  // they could be reported as unhandled.
  const outcomes = Promise.allSettled(calls);
  await settled();
  disconnect();
  expect(await outcomes).toMatchObject(calls.map(() => ({ reason: closed })));
  expect(waits.every(({ signal }) => signal.aborted)).toBe(true);
  await expect(client.call("notes.count", {})).resolves.toBe(0);

  const last = client.call("notes.wait", {});
  await settled();
  server.close();
  // `server.close()` has to abort the handler of this fourth `notes.wait`; the call on the
  // client's side is checked after the client's own `close()`.
  expect(waits.at(-1)?.signal.aborted).toBe(true);
  client.close();
  await expect(last).rejects.toMatchObject(closed);
});

test("events reach their handlers in order, until each one is removed", async () => {
  const { client, server } = connected();
  const seen: string[] = [];
  const removeFirst = client.on("notes.changed", ({ count }) => {
    seen.push(`first ${count}`);
    // Removes the second handler while event 2 is being delivered, so it must already miss that
    // event. `removeSecond` is declared further down, which works because no event is emitted
    // before then.
    if (count === 2) removeSecond();
  });
  const removeSecond = client.on("notes.changed", ({ count }) => seen.push(`second ${count}`));
  client.on("notes.changed", ({ count }) => seen.push(`third ${count}`));
  server.emit("notes.changed", { count: 1 });
  server.emit("notes.changed", { count: 2 });
  await settled();
  removeFirst();
  server.emit("notes.changed", { count: 3 });
  await settled();
  expect(seen).toEqual(["first 1", "second 1", "third 1", "first 2", "third 2", "third 3"]);
});

test("an answer with an error fails the call, whatever else it holds", async () => {
  const { client: near, server: far } = transportPair();
  const client = createRpcClient(contract, near);
  // An error decides the outcome even beside a result, and a code and message of the wrong type
  // fall back to -32603 and "Internal error". A null `error` counts as none.
  const answers = [
    { error: { code: -32601, message: "Unknown method x", data: 1 }, result: 1 },
    { error: { code: {}, message: { toString: 1 } } },
    { error: null, result: "fine" },
  ];
  const calls = answers.map(() => client.call("notes.clear", {}));
  // The client numbers its calls from 1, so the answer at index 0 goes to id 1.
  for (const [index, answer] of answers.entries())
    far.send({ jsonrpc: "2.0", id: index + 1, ...answer } as unknown as RpcMessage);
  expect(await Promise.allSettled(calls)).toMatchObject([
    { reason: { name: "RpcError", code: -32601, message: "Unknown method x", data: 1 } },
    { reason: { name: "RpcError", code: -32603, message: "Internal error" } },
    { value: "fine" },
  ]);
});
