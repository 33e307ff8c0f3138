/*
 * Exercises `deviceFetch` from two sides. The first two tests start a real HTTP server on the
 * loopback address and reach it through `DeviceLinks` and a trial device, so a request passes
 * through the whole chain of link, channel and response. The last test replaces the links with a
 * stub that hands over a `ScriptedChannel`, whose lines the test words itself, to bring about
 * orders of head, chunk, error and end that a real server would hardly give.
 */
import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import type { DeviceStart } from "@velmora/protocol/device-start";
import { expect, onTestFinished, test } from "vitest";
import { networkCode } from "../../http/network-code.ts";
import { deviceFetch } from "./device-fetch.ts";
import { DeviceLinks } from "./device-links.ts";
import { ScriptedChannel } from "./scripted-channel.ts";
import { trialDevice } from "./trial-device.ts";

/** A server that only the person's computer reaches, and their computer, which lends `/v1` of it. */
async function lentServer(answer: RequestListener) {
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  const server = createServer(answer).listen(0, "127.0.0.1");
  await once(server, "listening");
  onTestFinished(() => void server.close());
  const baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`;
  const links = new DeviceLinks();
  trialDevice((socket) => links.attach("ada", "laptop", socket), {
    lending: { http: [{ id: "own", baseUrl }] },
  });
  return { server, baseUrl, fetch: deviceFetch(links, "ada", "laptop", "own") };
}

test("requests go from the person’s computer to the address that it lends", async () => {
  const { server, baseUrl, fetch } = await lentServer(async (request, response) => {
    const body = await text(request);
    const { method, url, headers } = request;
    response.setHeader("x-kind", "echo").setHeader("connection", "close");
    if (url === "/v1/none") response.statusCode = 204;
    response.end(JSON.stringify({ method, url, key: headers["x-key"], body }));
  });
  const init = { method: "post", headers: { "X-Key": "k" }, body: "Grüezi" };
  const answer = await fetch(new URL(`${baseUrl}/chat`), init);
  expect([answer.status, answer.headers.get("x-kind")]).toEqual([200, "echo"]);
  expect(await answer.json()).toEqual({
    method: "POST",
    url: "/v1/chat",
    key: "k",
    body: "Grüezi",
  });
  expect((await fetch(`${baseUrl}/none`)).body).toBeNull();
  // The status is 200 here, so it is the method alone that rules out a body.
  expect((await fetch(baseUrl, { method: "HEAD" })).body).toBeNull();

  // The device refuses before it opens the channel, and that refusal becomes the `cause` of an
  // ordinary fetch failure.
  const elsewhere = fetch(baseUrl.replace("/v1", "/v2"));
  await expect(elsewhere).rejects.toMatchObject({
    message: "fetch failed",
    cause: { code: "refused", message: "Laptop doesn't lend that address." },
  });
  // This one fails the check in `httpStart`, so no channel is ever asked for.
  await expect(fetch(baseUrl, { method: "OPTIONS" })).rejects.toMatchObject({
    cause: { message: "That request can’t be sent through a person’s computer." },
  });
  server.close();
  server.closeAllConnections();
  // The refused connection happens on the computer's side and comes back as an error line. Its
  // code has to survive as the `cause`, where `networkCode` looks for it.
  const failure = await fetch(baseUrl).catch((error: unknown) => error);
  expect([failure, networkCode(failure)]).toEqual([new TypeError("fetch failed"), "ECONNREFUSED"]);
});

test("who cancels a request ends it on the person’s computer", async () => {
  const ended = Promise.withResolvers<string>();
  const { baseUrl, fetch } = await lentServer((request, response) => {
    // The handler never ends its response, so this can only fire when the request is cut.
    response.on("close", () => ended.resolve(request.url ?? ""));
    response.write("a first piece");
  });
  const stop = new AbortController();
  const answer = await fetch(`${baseUrl}/stream`, { signal: stop.signal });
  const reader = answer.body?.getReader();
  expect(Buffer.from((await reader?.read())?.value ?? []).toString()).toBe("a first piece");
  stop.abort(new Error("Enough."));
  await expect(reader?.read()).rejects.toThrow("Enough.");
  expect(await ended.promise).toBe("/v1/stream");
  // A signal that has already fired rejects before the request is even built.
  await expect(fetch(baseUrl, { signal: stop.signal })).rejects.toThrow("Enough.");
});

test("a device’s odd answers end where they can’t go on", async () => {
  const begin = (init: RequestInit = {}) => {
    const channel = new ScriptedChannel();
    const links = {
      start: async (_user: string, _device: string, _service: DeviceStart) => channel,
    };
    const answer = deviceFetch(links, "ada", "laptop", "own")("http://127.0.0.1:1/", init);
    return { channel, answer };
  };
  const head = (status: number) => ({ head: { status, headers: {} } });
  const chunk = (piece: string) => ({ chunk: Buffer.from(piece).toString("base64") });

  const early = begin();
  // Only "kept" gets through: the first chunk comes before there is a body, the number fails the
  // schema, and the second head finds the request answered.
  early.channel.say(chunk("lost"), { chunk: 1 }, head(200), head(500), chunk("kept"));
  early.channel.end();
  const answer = await early.answer;
  expect([answer.status, await answer.text()]).toEqual([200, "kept"]);

  const silent = begin();
  silent.channel.end();
  const closed = { message: "fetch failed", cause: { message: "The device closed the request." } };
  await expect(silent.answer).rejects.toMatchObject(closed);

  const broken = begin();
  // The answer is already resolved with status 200 by then, so the error can only reach whoever
  // reads the body.
  broken.channel.say(head(200), chunk("half"), { error: "socket hang up", code: "ECONNRESET" });
  const failed = { message: "fetch failed", cause: { code: "ECONNRESET" } };
  await expect((await broken.answer).text()).rejects.toMatchObject(failed);

  const upgrade = begin();
  // The schema lets 101 pass, but the constructor of `Response` takes nothing below 200 and
  // throws, which must reject the answer rather than leave it waiting.
  upgrade.channel.say(head(101));
  await expect(upgrade.answer).rejects.toThrow("fetch failed");

  const unread = begin();
  unread.channel.say(head(200), chunk("a"));
  await (await unread.answer).body?.cancel();
  // Cancelling has dropped the controller, so this chunk is ignored; adding it to a cancelled
  // stream would throw.
  unread.channel.say(chunk("b"));
  expect(unread.channel.isKilled).toBe(true);
});
