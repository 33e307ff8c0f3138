/*
 * Runs the request helpers against a real local server, so that headers, statuses and refused
 * connections come from actual fetch calls. The server answers with the status named in the path
 * and echoes the request as JSON, which lets a test pick an outcome by its address and see what
 * was sent. The shared instance points at that server and exists only once beforeAll has run.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ProviderInstance } from "../model-adapter.ts";
import { bearer, jsonHeaders, postStream, probe, requestJson } from "./provider-request.ts";

const server = createServer(async (request, response) => {
  const status = Number(request.url?.slice(1));
  const { authorization, "content-type": type } = request.headers;
  response.statusCode = status;
  // A 204 carries no body, and fetch then gives null for it; this is how postStream meets an empty
  // answer.
  if (status === 204) return response.end();
  const body = (await request.toArray()).join("");
  response.end(JSON.stringify({ method: request.method, authorization, type, body }));
});

let instance: ProviderInstance;

beforeAll(async () => {
  // Port 0 lets the system choose a free one, which address() can tell only after the server
  // listens.
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;
  instance = {
    id: "local",
    type: "openai-compatible",
    name: "Local",
    baseUrl: `http://127.0.0.1:${port}`,
    apiKey: "the-key",
    headers: { "Content-Type": "application/vnd.acme+json", Authorization: "configured" },
  };
});
afterAll(() => server.close());

/**
 * A function, because instance is still unset while the tests are being declared.
 */
const headers = () => jsonHeaders(instance, bearer(instance));

// The configured names are capitalised and the built-in ones aren't. They replace each other only
// because mergedHeaders lowers the case; otherwise fetch would send both values in one header.
test("the key replaces a configured header, and a configured header the content type", async () => {
  const url = `${instance.baseUrl}/200`;
  const options = { method: "POST", headers: headers(), body: { a: 1 } };
  expect(await requestJson({ fetch }, instance, url, options)).toEqual({
    method: "POST",
    authorization: "Bearer the-key",
    type: "application/vnd.acme+json",
    body: '{"a":1}',
  });
});

test("a refused or empty answer is a classified error", async () => {
  const { signal } = new AbortController();
  const post = (path: string) =>
    postStream({ fetch }, instance, `${instance.baseUrl}/${path}`, headers(), {}, signal);
  expect(await post("200")).toMatchObject({ ok: true, body: expect.any(ReadableStream) });
  expect(await post("529")).toMatchObject({ ok: false, status: 529, error: { retryable: true } });
  // 204 counts as ok for fetch, so this failure comes from the missing body and not from the
  // status.
  expect(await post("204")).toMatchObject({
    ok: false,
    status: 204,
    error: { message: "Local request failed: empty response body", retryable: true },
  });
  // requestJson throws what postStream would return as a value.
  await expect(
    requestJson({ fetch }, instance, `${instance.baseUrl}/401`, { headers: {} }),
  ).rejects.toMatchObject({ name: "ProviderHttpError", error: { code: "provider_auth" } });
});

test("a health check tells a server that fails from one that isn't there", async () => {
  const check = (path: string) => probe({ fetch }, instance, `${instance.baseUrl}/${path}`, {});
  expect(await check("200")).toEqual({ ok: true, latencyMs: expect.any(Number), warnings: [] });
  expect(await check("500")).toMatchObject({
    ok: false,
    latencyMs: expect.any(Number),
    error: expect.stringMatching(/^Local is busy or unavailable \(500\)/),
  });

  // Listening and closing again yields a port on which most likely nothing answers, so the
  // connection is refused.
  const gone = createServer().listen(0, "127.0.0.1");
  await once(gone, "listening");
  const { port } = gone.address() as AddressInfo;
  await new Promise((closed) => gone.close(closed));
  const baseUrl = `http://127.0.0.1:${port}`;
  // The instance needs the new address too, since the message takes its host and port from
  // instance.baseUrl and not from the requested URL.
  expect(await probe({ fetch }, { ...instance, baseUrl }, baseUrl, {})).toEqual({
    ok: false,
    latencyMs: null,
    warnings: [],
    error: `Nothing is listening at 127.0.0.1:${port}.`,
  });
  const cancelled = AbortSignal.abort(new Error("stopped"));
  // The same dead address, but a cancellation has to be thrown and not reported as an unreachable
  // server.
  await expect(probe({ fetch }, instance, baseUrl, {}, cancelled)).rejects.toThrow("stopped");
});

test("a list that never ends isn't kept for ever", async () => {
  let sent = 0;
  const endless = new ReadableStream({
    pull: (controller) => {
      sent += 1;
      controller.enqueue(new Uint8Array(1_000_000).fill(32));
    },
  });
  const answer = requestJson({ fetch: async () => new Response(endless) }, instance, "", {
    headers: {},
  });
  await expect(answer).rejects.toThrow("too long");
  // Each pull sends a million bytes, so the reading must have stopped before 100 MB.
  expect(sent).toBeLessThan(100);
});
