/*
 * Runs `deviceSocket` twice over: once through `DeviceLinks` and a trial device to a real
 * WebSocket server on this machine, and then over a `ScriptedChannel` whose lines the test writes
 * itself. The scripted half covers what a real server can't be made to do on cue: lines before the
 * opening, malformed lines, a channel that ends early or stays silent. `begin` builds that setup
 * and `read` drains a socket, so that a test compares the whole sequence at once.
 */
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { WebSocketServer } from "ws";
import type { MediaSocket } from "../../media/requests/media-socket.ts";
import { DeviceLinks } from "./device-links.ts";
import { deviceSocket } from "./device-web-socket.ts";
import { ScriptedChannel } from "./scripted-channel.ts";
import { trialDevice } from "./trial-device.ts";

// One test fakes the clock; left faked, it would stall the timers of whatever runs next.
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Reads until the socket ends. A failure becomes the last item instead of being thrown, so its
 * place after the messages can be checked too.
 */
async function read(socket: MediaSocket): Promise<unknown[]> {
  const messages: unknown[] = [];
  try {
    for await (const message of socket) messages.push(message);
  } catch (error) {
    messages.push(error);
  }
  return messages;
}

test("a socket opens from the person’s computer, with the key of the server there", async () => {
  const server = new WebSocketServer({ port: 0, host: "127.0.0.1" });
  await once(server, "listening");
  onTestFinished(() => void server.close());
  server.on("connection", (socket, { headers }) => {
    // Echoes the header, so the first message read proves that the key reached the server.
    socket.send(headers.authorization ?? "");
    socket.on("message", (data) => {
      // A binary message and then a text one: both the order and the kind have to survive the
      // relay.
      socket.send(Buffer.from([1, 2]));
      socket.send(`${data}?`);
      socket.close();
    });
  });
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  const links = new DeviceLinks();
  trialDevice((socket) => links.attach("ada", "laptop", socket), {
    lending: { http: [{ id: "own", baseUrl: `http://${host}` }] },
  });
  const open = deviceSocket(links, "ada", "laptop", "own", { authorization: "Bearer k" });
  const { signal } = new AbortController();
  const socket = await open(`ws://${host}/ws`, signal);
  socket.send("ready");
  expect(await read(socket)).toEqual(["Bearer k", Buffer.from([1, 2]), "ready?"]);
  const failed = open(`ws://${host.replace(/\d+$/, "1")}/ws`, signal);
  await expect(failed).rejects.toMatchObject({ code: "refused" });
});

/** Opens a socket over a channel on which the device says this at first. */
function begin(...lines: unknown[]) {
  const channel = new ScriptedChannel();
  const links = { start: async () => channel };
  const stop = new AbortController();
  // Said before anyone listens; the channel keeps these lines for the handler that the socket
  // sets.
  channel.say(...lines);
  const opening = deviceSocket(links, "ada", "laptop", "own")("ws://box:8188/ws", stop.signal);
  return { channel, stop, opening };
}

test("what came before the end is read before it", async () => {
  // The first line comes before `open`, so it is dropped.
  const broken = begin({ text: "too early" }, { open: true }, { text: "a" });
  const socket = await broken.opening;
  const messages = read(socket);
  // `{ text: 1 }` doesn't fit the protocol and is skipped without ending the socket.
  broken.channel.say({ text: "b" }, { text: 1 }, { error: "Not lent any more.", code: "refused" });
  const failure = Object.assign(new Error("Not lent any more."), { code: "refused" });
  expect(await messages).toEqual(["a", "b", failure]);

  const closed = begin({ open: true }, { text: "a" });
  const own = await closed.opening;
  // Closing ends the socket at once: the later send never reaches the channel and the late line is
  // ignored, but "a" was already queued and can still be read.
  own.close();
  own.send("dropped");
  closed.channel.say({ text: "late" });
  expect([await read(own), closed.channel.isKilled, closed.channel.sent]).toEqual([
    ["a"],
    true,
    [],
  ]);

  const stopped = begin({ open: true });
  const stoppedSocket = await stopped.opening;
  // Once open, an abort ends the messages quietly, without an error.
  stopped.stop.abort();
  expect([await read(stoppedSocket), stopped.channel.isKilled]).toEqual([[], true]);
});

test("a socket that doesn’t open says why", async () => {
  vi.useFakeTimers();
  const early = begin();
  early.channel.end();
  await expect(early.opening).rejects.toThrow("The connection to box:8188 ended before it opened.");
  const late = begin();
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it comes.
  const tooLate = expect(late.opening).rejects.toThrow(
    "The computer didn't connect to box:8188 in time.",
  );
  // The async form also lets promises run, which is needed because the timer is only set once the
  // channel has started.
  await vi.advanceTimersByTimeAsync(20_000);
  await tooLate;
  const stopped = begin();
  // Aborts while the start is still awaited, after the first check of the signal has passed.
  stopped.stop.abort(new Error("Never mind."));
  await expect(stopped.opening).rejects.toThrow("Never mind.");
  expect([late, stopped].map(({ channel }) => channel.isKilled)).toEqual([true, true]);
});
