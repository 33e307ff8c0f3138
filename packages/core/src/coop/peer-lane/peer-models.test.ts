/*
 * Plays both sides of the connection between a host and a guest’s computer. Each test gives
 * guestComputer the handlers that act as the guest, then drives withPeerModels or lentTools as the
 * host would. What the handlers receive is recorded in plain arrays, so a test can check what went
 * out to the guest as well as what came back. Time and the guest’s name are variables that a test
 * changes between calls.
 */
import { peerModelRef } from "@velmora/protocol/coop";
import type { Message } from "@velmora/protocol/messages";
import { PeerContract } from "@velmora/protocol/rpc/peer-contract";
import { createRpcClient } from "@velmora/protocol/rpc/rpc-client";
import { type RpcHandlers, type RpcServerHandle, serveRpc } from "@velmora/protocol/rpc/serve-rpc";
import { transportPair } from "@velmora/testkit/transport-pair";
import { expect, test } from "vitest";
import { madeModel } from "../../agent/chat/made-model.ts";
import type { ChatRequest, StreamEvent } from "../../providers/model-adapter.ts";
import { madeMessage } from "../../sessions/made-message.ts";
import { lentTools } from "./lent-tools.ts";
import { withPeerModels } from "./with-peer-models.ts";

/**
 * Longer than the eight characters that end up in the names of lent tools, so the last test sees
 * the key being cut.
 */
const KEY = "abcdefgh12345678";
const FULL = peerModelRef(KEY, "ollama/tiny");

/** A guest's computer that answers as the test says. */
function guestComputer(
  handlers: (
    emit: RpcServerHandle<typeof PeerContract>["emit"],
  ) => Partial<RpcHandlers<typeof PeerContract>>,
) {
  const { client, server: transport } = transportPair();
  // The handlers are built before `server` has a value. That works because the arrow reads
  // `server` only when an event is emitted, which must not happen before serveRpc has returned.
  const server: RpcServerHandle<typeof PeerContract> = serveRpc({
    contract: PeerContract,
    handlers: handlers((...event) => server.emit(...event)),
    transport,
    context: {},
  });
  return createRpcClient(PeerContract, client);
}

/**
 * Rejects on resolve, so a guest’s reference that wrongly reached the base would fail the test.
 * The odd answer of avoidSwap serves the same end: it differs from every reference passed in.
 */
const noBase = {
  resolve: () => Promise.reject(new Error("Not the host’s.")),
  listModels: async () => [],
  firstAvailable: async () => undefined,
  avoidSwap: () => "other/model",
  agentTurn: () => Promise.reject(new Error("Not the host’s.")),
};

/**
 * Returns only once the stream has ended, so it doesn’t suit a stream that waits to be aborted.
 */
async function read(stream: AsyncIterable<StreamEvent>): Promise<StreamEvent[]> {
  const events: StreamEvent[] = [];
  for await (const event of stream) events.push(event);
  return events;
}

/**
 * The default signal is made anew for each call and nobody holds its controller, so such a request
 * is never aborted.
 */
const chat = (messages: Message[], signal = new AbortController().signal): ChatRequest => ({
  ...{ model: "ollama/tiny", system: [], messages, maxOutputTokens: 10, signal },
});

test("a guest’s model is described anew every five minutes, under the guest’s present name", async () => {
  let time = 0;
  let name: string | null = "Bob";
  const asked: string[] = [];
  const peer = guestComputer(() => ({
    "model.describe": ({ ref }) => {
      asked.push(ref);
      return madeModel(() => [], { ref, displayName: "Tiny", hidden: true }).info;
    },
  }));
  const guests = { peerOf: () => (name === null ? null : peer), peerName: () => name };
  const models = withPeerModels(noBase, guests, () => time);
  const { info } = await models.resolve(FULL);
  // The guest said `hidden: true` and gave its own short reference; both are replaced on the
  // host’s side.
  expect(info).toMatchObject({
    ref: FULL,
    providerId: `peer-${KEY}`,
    modelId: "ollama/tiny",
    hidden: false,
  });

  // Exactly 300,000 ms after the description was read at 0. The age must exceed the limit, so the
  // kept description still serves and only the name is fresh.
  time = 300_000;
  name = "Robert";
  const { adapter } = await models.resolve(FULL);
  expect(asked).toHaveLength(1);
  // This guest has no handler for "model.stream", so the answer fails, and the error shows which
  // label the adapter was given.
  expect(await read(adapter.stream(chat([])))).toMatchObject([
    {
      reason: "error",
      error: { message: expect.stringMatching(/^Robert’s own model \(Tiny\) didn’t answer: /) },
    },
  ]);
  // One millisecond more makes the age 300,001, and the guest is asked a second time.
  time += 1;
  await models.resolve(FULL);
  expect(asked).toHaveLength(2);
  name = null;
  // The description is still fresh here, yet resolving fails: the connection is looked up before
  // the kept description.
  await expect(models.resolve(FULL)).rejects.toThrow(
    "Their computer isn’t connected right now, so their own model can’t answer.",
  );
  expect(models.avoidSwap(FULL, "a/b")).toBe(FULL);
});

test("a guest’s model gets its own thinking back, and that of others as text", async () => {
  const sent: unknown[] = [];
  const cancelled: string[] = [];
  const peer = guestComputer((emit) => ({
    "model.describe": ({ ref }) => madeModel(() => [], { ref }).info,
    "model.stream": async ({ streamId, request }, { signal }) => {
      sent.push(...request.messages);
      const say = (event: unknown, id = streamId) => emit("model.event", { streamId: id, event });
      // Neither this event, which bears another stream’s id, nor the malformed one after it may
      // reach the reader.
      say({ type: "text", delta: "Not this." }, "other");
      say({ type: "nonsense" });
      say({ type: "text", delta: "Hm" });
      // Keeps the call open until it is aborted, so the stream can’t end by the guest’s answer
      // before the test stops it.
      await new Promise((resolve) => signal.addEventListener("abort", resolve));
      return { ok: true };
    },
    "model.cancel": ({ streamId }) => {
      cancelled.push(streamId);
      return { ok: true };
    },
  }));
  const models = withPeerModels(noBase, { peerOf: () => peer, peerName: () => "Bob" });
  const { adapter } = await models.resolve(FULL);
  const thought = (provider: string) => ({
    type: "thinking" as const,
    text: "So.",
    replay: 1,
    provider,
  });
  // Two equal thoughts that differ only in their provider: the first came from this guest’s model,
  // the second from elsewhere.
  const messages = [madeMessage("assistant", [thought(`peer-${KEY}`), thought("anthropic")])];
  const stop = new AbortController();
  const events: StreamEvent[] = [];
  for await (const event of adapter.stream(chat(messages, stop.signal))) {
    events.push(event);
    // Aborts from within the loop, after "Hm" has arrived; the loop then still receives the
    // closing "aborted" event.
    stop.abort();
  }
  expect(events).toEqual([
    { type: "text", delta: "Hm" },
    { type: "finish", reason: "aborted" },
  ]);
  expect(cancelled).toHaveLength(1);
  expect(sent).toMatchObject([
    {
      parts: [
        { text: "So.", replay: 1, provider: "@self" },
        { type: "thinking", text: "So." },
      ],
    },
  ]);
  // toMatchObject overlooks extra keys, so a provider left on the second thought would pass above.
  // This catches it.
  expect(JSON.stringify(sent)).not.toContain("anthropic");
});

test("lent tools answer with texts and pictures alone, under names that models can call", async () => {
  const tool = { description: "Finds.", inputSchema: {}, readOnly: true };
  const image = { type: "image_data", mime: "image/png", dataBase64: "AQID" };
  // Each call of the tool takes the next answer off this list, so the order matters.
  const answers: unknown[][] = [
    [image, { type: "text", text: "Found." }],
    [{ ...image, mime: "a/b" }],
  ];
  const peer = guestComputer(() => ({
    "mcp.list": () => [
      { ...tool, name: "find" },
      { ...tool, name: "f".repeat(50) },
    ],
    "mcp.call": () => ({ content: answers.shift() ?? [], isError: true }),
  }));
  const tools = await lentTools(peer, KEY, async (bytes, mime) => `${mime} ${bytes.length}`);
  // The prefix has 15 characters, so the second tool’s name would come to 65, and it is left out.
  // The guest’s claim that "find" is read-only isn’t adopted either.
  expect(tools).toMatchObject([{ name: "coop_abcdefgh__find", readOnly: false }]);
  const context = { sessionId: "", messageId: "", callId: "", emit: () => {} };
  const use = () => tools[0]?.run({}, { ...context, signal: new AbortController().signal });
  // "AQID" is base64 for three bytes, hence the 3 in the blob that the storing function above made
  // up.
  expect(await use()).toEqual({
    content: [
      { type: "image", blob: "image/png 3", mime: "image/png" },
      { type: "text", text: "Found." },
    ],
    isError: true,
  });
  // The picture of type "a/b" is dropped, and as nothing else is left, a text stands in for the
  // empty result.
  expect(await use()).toMatchObject({ content: [{ type: "text", text: "(no output)" }] });
});
