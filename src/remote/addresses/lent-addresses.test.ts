/*
 * Tests the lending of HTTP and socket addresses against small servers. A channel carries JSON
 * lines: an HTTP answer comes as a head and chunks, a socket as an open line and then messages or
 * an error. The tests share a helper whose list of lent addresses can change under open channels,
 * and cover which headers and messages get through, the limits on size and number, withdrawal, and
 * the holding back of a fast sender.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { setTimeout as sleep } from "node:timers/promises";
import { plainHttpFetch } from "@velmora/core/http/plain-http-fetch";
import type { LineChannel } from "@velmora/core/workspaces/line-channel";
import { type LentAddress, NO_LENDING } from "@velmora/protocol/device-lending";
import { MAX_SOCKET_FRAME_BYTES } from "@velmora/protocol/device-start";
import { expect, onTestFinished, test, vi } from "vitest";
import type { WebSocket } from "ws";
import { trialSocketServer } from "../trial-socket-server.ts";
import { LentAddresses } from "./lent-addresses.ts";

const until = <Result>(check: () => Result) => vi.waitFor(check, 10_000);

function lending(baseUrl: string) {
  // The addresses under test ask for this list through the function below, so a test that empties
  // it withdraws the address.
  const lent = { http: [{ id: "own", baseUrl }] as LentAddress[] };
  const addresses = new LentAddresses({
    deviceName: "Laptop",
    lending: async () => ({ ...NO_LENDING, ...lent }),
    fetch: plainHttpFetch(fetch),
  });
  return { lent, addresses };
}

function linesOf(channel: LineChannel): unknown[] {
  const lines: unknown[] = [];
  channel.onLine((line) => lines.push(JSON.parse(line)));
  return lines;
}

test("a lent request says only what it may, and follows no redirect", async () => {
  const asked: (Pick<IncomingMessage, "url" | "headers"> & { body: string })[] = [];
  const server = createServer(async (request, response) => {
    const { url, headers } = request;
    asked.push({ url, headers, body: await text(request) });
    response.writeHead(302, { location: "/v1/b", "set-cookie": "a=1", "x-kind": "moved" });
    response.end("Over there");
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  onTestFinished(() => void server.close());
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  const { addresses } = lending(`http://${host}/v1`);

  // If the given Content-Length of 3 went through, the server would read abc as the body and take
  // the rest for a second request.
  const smuggled = "abcGET /admin HTTP/1.1\r\nHost: x\r\n\r\n";
  const channel = await addresses.http({
    kind: "http",
    target: "own",
    method: "POST",
    url: `http://${host}/v1/a`,
    headers: {
      "X-Key": "k",
      Host: "inner",
      "X-Forwarded-For": "10.0.0.1",
      "Proxy-Authorization": "x",
      "Content-Length": "3",
    },
    body: Buffer.from(smuggled).toString("base64"),
  });
  const lines = linesOf(channel);
  await channel.closed;
  const headers = expect.objectContaining({ location: "/v1/b", "x-kind": "moved" });
  expect(lines).toEqual([
    { head: { status: 302, headers } },
    { chunk: Buffer.from("Over there").toString("base64") },
  ]);
  expect(JSON.stringify(lines)).not.toContain("set-cookie");
  // A single entry shows that the body arrived whole and that neither the redirect nor the
  // smuggled request was made.
  expect(asked).toMatchObject([{ url: "/v1/a", body: smuggled }]);
  expect(asked[0]?.headers).toMatchObject({ host, "x-key": "k" });
  expect(Object.keys(asked[0]?.headers ?? {}).join()).not.toMatch(/forwarded|proxy/);
});

test("a lent socket lasts as long as its address is lent", async () => {
  const sockets: WebSocket[] = [];
  const heard: string[] = [];
  const server = await trialSocketServer((socket) => {
    sockets.push(socket);
    socket.on("message", (data) => heard.push(data.toString()));
  });
  const { lent, addresses } = lending(server.url);
  const { http } = lent;
  const url = server.url.replace("http", "ws");
  const open = (headers: Record<string, string> = {}) =>
    addresses.ws({ kind: "ws", target: "own", url, headers });
  const say = (channel: LineChannel, message: unknown) => channel.send(JSON.stringify(message));
  const shows = (lines: unknown[], ...expected: unknown[]) =>
    until(() => expect(lines).toEqual(expected));

  // Authorization is tried with a line break in its value, so this doesn't tell whether a plain
  // one is refused.
  for (const [name, value] of Object.entries({ Cookie: "a", Origin: "a", Authorization: "a\nb" })) {
    const message = `Laptop doesn't let a server set ${name} on a connection.`;
    await expect(open({ [name]: value })).rejects.toMatchObject({ code: "refused", message });
  }
  const first = await open({ "X-API-Key": "k" });
  const lines = linesOf(first);
  // Sent before the open line has come. It is dropped rather than kept for later, as the list of
  // heard messages further down lacks it.
  say(first, { text: "too early" });
  await shows(lines, { open: true });
  // The second has an extra field and the third is no object. Both are dropped without ending the
  // socket, as d still arrives.
  for (const message of [{ text: "a" }, { text: "b", more: 1 }, "c", { text: "d" }]) {
    say(first, message);
  }
  await until(() => expect(heard).toEqual(["a", "d"]));
  sockets[0]?.send(Buffer.from([1]));
  await shows(lines, { open: true }, { binary: "AQ==" });

  // With the first one these make 8, the limit. Killing one frees its place for the next.
  const others = await Promise.all(Array.from({ length: 7 }, () => open()));
  const full = "Laptop already has 8 connections open to that address.";
  await expect(open()).rejects.toThrow(full);
  others[0]?.kill();
  const last = await open();
  const lastLines = linesOf(last);
  await shows(lastLines, { open: true });

  // The first socket is expected to end on its next message, before the recheck runs, and the
  // silent one with the recheck at the latest.
  lent.http = [];
  say(first, { text: "taken back" });
  const gone = { error: `${new URL(url).host} isn't lent any more.`, code: "refused" };
  await shows(lines, { open: true }, { binary: "AQ==" }, gone);
  await addresses.recheck();
  await Promise.all([first.closed, last.closed]);
  expect(lastLines.at(-1)).toEqual(gone);
  expect(heard).not.toContain("taken back");
  await expect(open()).rejects.toThrow("Laptop doesn't lend that address.");

  // Lent again, so that the failure below comes from the server being down. Opening still
  // succeeds, and the error arrives as a line.
  lent.http = http;
  await server.goDown();
  const failing = linesOf(await open());
  await shows(failing, { error: `The connection to ${new URL(url).host} failed.` });
});

test("the largest message passes a lent socket, and a larger one ends it", async () => {
  const sizes: number[] = [];
  const server = await trialSocketServer((socket) => {
    socket.on("message", (data: Buffer) => {
      sizes.push(data.length);
      // One byte more than came in, so a message of exactly the limit gets an answer just above
      // it.
      socket.send(Buffer.alloc(data.length + 1));
    });
  });
  const { addresses } = lending(server.url);
  const url = server.url.replace("http", "ws");
  const open = async () => {
    const channel = await addresses.ws({ kind: "ws", target: "own", url, headers: {} });
    const lines = linesOf(channel);
    await until(() => expect(lines).toEqual([{ open: true }]));
    return { channel, lines };
  };
  const tooLarge = { error: "That message is too large for the link.", code: "too_large" };
  // Each x is one byte in UTF-8, so the length in characters is the size in bytes.
  const text = "x".repeat(MAX_SOCKET_FRAME_BYTES);
  const [one, other] = [await open(), await open()];
  one.channel.send(JSON.stringify({ text }));
  await one.channel.closed;
  expect(sizes).toEqual([MAX_SOCKET_FRAME_BYTES]);
  expect(one.lines).toEqual([{ open: true }, tooLarge]);
  // Covers the direction towards the server, on a socket of its own since the first has ended.
  other.channel.send(JSON.stringify({ text: `${text}x` }));
  await other.channel.closed;
  expect(other.lines).toEqual([{ open: true }, tooLarge]);
});

test("what a fast server sends waits there until the link has taken the last piece", async () => {
  const piece = Buffer.alloc(100_000);
  const pieces = 300;
  const server = await trialSocketServer((socket) => {
    for (let sent = 0; sent < pieces; sent += 1) socket.send(piece);
  });
  const http = createServer((_, response) => {
    for (let sent = 0; sent < pieces; sent += 1) response.write(piece);
    response.end();
  }).listen(0, "127.0.0.1");
  await once(http, "listening");
  onTestFinished(() => void http.close());
  const httpUrl = `http://127.0.0.1:${(http.address() as AddressInfo).port}`;
  const start = { target: "own", headers: {} };
  const url = server.url.replace("http", "ws");
  const channels = [
    await lending(httpUrl).addresses.http({ ...start, kind: "http", method: "GET", url: httpUrl }),
    await lending(server.url).addresses.ws({ ...start, kind: "ws", url }),
  ];
  for (const channel of channels) {
    const room = Promise.withResolvers<void>();
    let received = 0;
    // The promise stays pending until there is room, which tells the channel that the line hasn't
    // been taken yet.
    channel.onLine((line) => {
      received += line.length;
      return room.promise;
    });
    await until(() => expect(received).toBeGreaterThan(0));
    await sleep(100);
    // The server offers 300 × 100,000 = 30,000,000 bytes, so less than a million characters after
    // the pause shows that reading stopped.
    expect(received).toBeLessThan(1_000_000);
    room.resolve();
    // Base64 makes 4 characters of 3 bytes, so the whole comes to about 40,000,000 characters,
    // well above this bound.
    await until(() => expect(received).toBeGreaterThan(pieces * piece.length));
    channel.kill();
  }
});
