/*
 * Runs `lanes` over an in-memory channel and checks three things: how incoming frames are sorted,
 * what becomes of messages that fail to send, and which ones are dropped when too many wait. A
 * last test pins the output of `keyIdOf` for one fixed key. Sending is queued on promises, so
 * these tests let one `setImmediate` pass before they look at what was sent.
 */
import { expect, test } from "vitest";
import { Listeners } from "../../listeners.ts";
import { CoopError } from "../../relay/coop-error.ts";
import { keyIdOf } from "./key-id.ts";
import { lanes } from "./lanes.ts";

/**
 * `send` runs before the frame is noted, so a script that throws rejects the sending and keeps
 * that frame out of `sent`.
 */
function scriptedChannel(send: (message: unknown) => void = () => {}) {
  const messages = new Listeners<unknown>();
  const sent: unknown[] = [];
  const channel = {
    send: async (message: unknown) => {
      send(message);
      sent.push(message);
    },
    onMessage: (listener: (message: unknown) => void) => messages.add(listener),
    onClose: () => () => {},
  };
  return { channel, sent, receive: (message: unknown) => messages.tell(message) };
}

test("each lane hears its own messages alone", async () => {
  const { channel, sent, receive } = scriptedChannel();
  const { coop, peer } = lanes(channel);
  const heard: unknown[] = [];
  coop.onMessage((message) => heard.push(["coop", message]));
  peer.onMessage((message) => heard.push(["peer", message]));
  // The first two arrive. The next two name a real lane but carry no record as message, the two
  // after them carry a good message under a name that is no lane, and `null` is no frame at all.
  const frames = [
    { lane: "peer", message: { id: 1 } },
    { lane: "coop", message: { id: 2 } },
    { lane: "coop", message: "text" },
    { lane: "coop", message: [] },
    { lane: "other", message: { id: 3 } },
    { lane: "__proto__", message: { id: 3 } },
    null,
  ];
  for (const frame of frames) receive(frame);
  expect(heard).toEqual([
    ["peer", { id: 1 }],
    ["coop", { id: 2 }],
  ]);
  coop.send({ jsonrpc: "2.0", method: "gone" });
  await new Promise(setImmediate);
  expect(sent).toEqual([{ lane: "coop", message: { jsonrpc: "2.0", method: "gone" } }]);
});

test("a message that can’t be sent troubles nobody, but a caller learns of an answer too large", async () => {
  const { channel, sent } = scriptedChannel((frame) => {
    const text = JSON.stringify(frame);
    if (text.includes("huge")) throw new CoopError("too_large", "Too large.");
    if (text.includes("away")) throw new CoopError("offline", "Away.");
  });
  const { coop } = lanes(channel);
  coop.send({ jsonrpc: "2.0", id: 1, result: "away" });
  coop.send({ jsonrpc: "2.0", method: "huge" });
  coop.send({ jsonrpc: "2.0", id: 2, result: "huge" });
  await new Promise(setImmediate);
  // The "away" answer is lost with its error swallowed, and the "huge" notice has no caller to
  // tell. The "huge" answer is replaced by an error under the same id, whose text passes the
  // script.
  expect(sent).toMatchObject([{ message: { id: 2, error: { data: { code: "too_large" } } } }]);
});

test("a slow connection misses events that it can read again, and nothing else", async () => {
  const { channel, sent } = scriptedChannel();
  const { coop, peer } = lanes(channel);
  for (let seq = 1; seq <= 2000; seq++) {
    coop.send({ jsonrpc: "2.0", method: "session.event", params: { seq } });
  }
  peer.send({ jsonrpc: "2.0", method: "model.event" });
  coop.send({ jsonrpc: "2.0", id: 1, result: "snapshot" });
  await new Promise(setImmediate);
  // The loop never yields, so nothing leaves the queue meanwhile: 1024 events are taken and 976
  // dropped. The two messages that aren't numbered still join, which makes 1026.
  expect(sent).toHaveLength(1026);
  expect(sent.slice(-2)).toMatchObject([{ lane: "peer" }, { message: { result: "snapshot" } }]);
});

test("a computer is named by its key’s text", () => {
  // Worked out with: printf %s "$key" | openssl dgst -sha256 -binary | basenc --base64url
  expect(keyIdOf("AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA=")).toBe("UWQ-rJd3tjp7JoF0");
});
