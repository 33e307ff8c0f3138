/*
 * Checks the sockets of openSocket against a trial server, whose side of each connection is
 * written in the test itself. The first test follows a connection that ends in good order; the
 * second goes through one that breaks, one that is aborted while open, one whose signal fired
 * beforehand, and a server that is gone. The second test closes its server only near the end,
 * because the last line needs an address with nobody behind it.
 */
import type { MediaService } from "@velmora/testkit/media-server/media-server";
import { expect, test } from "vitest";
import { allOf } from "../made-media.ts";
import { trialMediaServer } from "../trial-media-server.ts";
import { openSocket } from "./open-socket.ts";

const service = (connected: NonNullable<MediaService["connected"]>): MediaService => ({
  answer: () => new Response(),
  connected,
});

test("what came before the end is read, in order", async () => {
  const server = await trialMediaServer(
    service((socket) => {
      socket.on("message", (data) => {
        socket.send(`got ${data}`);
        // A binary frame right behind a text frame: the first has to come out as bytes, the second
        // as a string.
        socket.send(Buffer.from([1, 2]));
        socket.close();
      });
    }),
  );
  const { signal } = new AbortController();
  const socket = await openSocket(server.url.replace("http", "ws"), signal);
  socket.send("hello");
  const messages = await allOf(socket);
  expect(messages).toEqual(["got hello", Buffer.from([1, 2])]);
});

test("a connection that breaks, can't be made or isn't wanted any more ends", async () => {
  const server = await trialMediaServer(
    service((socket) => {
      socket.send("first");
      // No frame that a client may get.
      Reflect.get(socket, "_socket").write(Buffer.from([0xff, 0xff, 0xff]));
    }),
  );
  const url = server.url.replace("http", "ws");
  const { host } = new URL(url);
  const reading = await openSocket(url, new AbortController().signal);
  // Filled from outside the loop, so what was read before the failure can still be compared after
  // the rejection.
  const read: unknown[] = [];
  const all = async () => {
    for await (const message of reading) read.push(message);
  };
  await expect(all()).rejects.toThrow(`The connection to ${host} failed.`);
  expect(read).toEqual(["first"]);

  const stop = new AbortController();
  const quiet = await trialMediaServer(service(() => {}));
  const socket = await openSocket(quiet.url.replace("http", "ws"), stop.signal);
  // An abort ends the messages without an error, so the list is empty and nothing is thrown.
  stop.abort();
  expect(await allOf(socket)).toEqual([]);
  await expect(openSocket(url, AbortSignal.abort(new Error("Stopped")))).rejects.toThrow("Stopped");
  await server.close();
  await expect(openSocket(url, new AbortController().signal)).rejects.toThrow(host);
});
