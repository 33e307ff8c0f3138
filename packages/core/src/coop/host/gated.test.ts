/*
 * Drives the gate through a fake lane whose sends finish only when the test says so, and checks
 * which requests run, wait or are refused.
 */
import type { RpcMessage } from "@velmora/protocol/rpc/jsonrpc";
import { expect, test } from "vitest";
import { Listeners } from "../../listeners.ts";
import { gated } from "./gated.ts";

test("who asks faster than they read waits for their own answers", async () => {
  const asked = new Listeners<unknown>();
  const sent: { readonly message: RpcMessage; readonly left: () => void }[] = [];
  const lane = gated({
    onMessage: (handler) => asked.add(handler),
    onClose: () => () => {},
    send: (message) => new Promise((left) => void sent.push({ message, left })),
  });
  const running: unknown[] = [];
  lane.onMessage((message) => {
    running.push((message as { id: number }).id);
  });
  const ask = (id: number, file = "") =>
    asked.tell({ jsonrpc: "2.0", id, method: "blob.get", params: { file } });
  for (let id = 1; id <= 100; id++) ask(id);
  expect(running).toEqual([1, 2, 3, 4]);

  // An answer that hasn't left yet still takes up memory.
  void lane.send({ jsonrpc: "2.0", id: 1, result: "12 MB" });
  expect(running).toHaveLength(4);
  // Request 5 leaves the queue, but the notification still reaches the handler, which records
  // undefined because it has no id.
  asked.tell({ jsonrpc: "2.0", method: "$/cancel", params: { id: 5 } });
  sent[0]?.left();
  await expect.poll(() => running).toEqual([1, 2, 3, 4, undefined, 6]);

  ask(101, "x".repeat(40_000_000));
  // With 40 million characters already waiting, as many again would pass the limit of 67,108,864.
  ask(102, "x".repeat(40_000_000));
  for (let id = 103; id < 300; id++) ask(id);
  const refused = sent.slice(1).map(({ message }) => message);
  expect(refused[0]).toMatchObject({ id: 102, error: { data: { code: "rate_limited" } } });
  // Request 102, then 36 of the 197 small ones: 7 to 101 already hold 95 of the 256 places.
  expect(refused).toHaveLength(1 + 300 - 103 - (256 - 95));
});
