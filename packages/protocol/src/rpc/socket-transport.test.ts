/*
 * Drives the transport with a bare event emitter as its socket and with reads that the test
 * settles by hand.
 */
import { EventEmitter } from "node:events";
import { setImmediate } from "node:timers/promises";
import { expect, test } from "vitest";
import { socketTransport } from "./socket-transport.ts";

test("large messages are read elsewhere, and everything keeps its order", async () => {
  const socket = Object.assign(new EventEmitter(), { readyState: 1, OPEN: 1, send: () => {} });
  const reads: PromiseWithResolvers<unknown>[] = [];
  const read = () => {
    const answer = Promise.withResolvers<unknown>();
    reads.push(answer);
    return answer.promise;
  };
  const heard: unknown[] = [];
  socketTransport(socket, { from: 4, read }).onMessage((message) => heard.push(message));
  for (const text of ["1", "large", "2", "broken", "3"]) {
    socket.emit("message", Buffer.from(text), false);
  }
  expect(heard).toEqual([1]);
  // The later read settles first: its failure drops only "broken", and nothing overtakes "large".
  reads[1]?.reject(new Error("no JSON"));
  reads[0]?.resolve("large");
  await setImmediate();
  // No frame is waited for any more, so "4" is heard within `emit` itself.
  socket.emit("message", Buffer.from("4"), false);
  expect(heard).toEqual([1, "large", 2, 3, 4]);
});
