/*
 * Plays the program's part against a ToolBridge, with real HTTP requests, while stubbed LentTools
 * play the run. The tests go through plain JSON answers and refusals, then a call held open as an
 * event stream, then failures on either side. Only the interval functions are faked, so the
 * network works as usual and keep-alives come when a test advances the time.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { readTool } from "../providers/trial-provider.ts";
import { type LentTools, type McpToolResult, ToolBridge } from "./tool-bridge.ts";

let bridge: ToolBridge;
beforeEach(() => {
  bridge = new ToolBridge();
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
});
afterEach(() => {
  bridge.close();
  vi.useRealTimers();
});

const lent = (more: Partial<LentTools> = {}): LentTools => ({
  tools: () => [readTool],
  result: async () => ({ content: [] }),
  ...more,
});

/**
 * A string goes out as it is, which lets a test send a body that is not valid JSON.
 */
const post = (url: string, body: unknown, signal?: AbortSignal) =>
  fetch(url, {
    method: "POST",
    body: typeof body === "string" ? body : JSON.stringify(body),
    ...(signal && { signal }),
  });

/**
 * Carries no tool use id, so the bridge refuses it with -32602; namedCall is the one that reaches
 * result.
 */
const call = { id: 7, method: "tools/call", params: { name: "Read" } };
const namedCall = {
  ...call,
  params: { ...call.params, _meta: { "claudecode/toolUseId": "toolu_1" } },
};

test("lists the tools as they are, to those who know the address", async () => {
  let tools = [readTool];
  const { url, close } = await bridge.open(lent({ tools: () => tools }));
  const ask = async (method: string, params = {}) => {
    const response = await post(url, { id: 1, method, params });
    return response.json();
  };
  expect(await ask("initialize")).toMatchObject({ result: { protocolVersion: "2025-06-18" } });
  expect(await ask("initialize", { protocolVersion: "2030" })).toMatchObject({
    result: { protocolVersion: "2030", serverInfo: { name: "velmora", version: "1" } },
  });
  expect(await ask("tools/list")).toEqual({ jsonrpc: "2.0", id: 1, result: { tools: [readTool] } });
  // The bridge calls tools() for each listing, so the change shows without opening it again.
  tools = [];
  expect(await ask("tools/list")).toMatchObject({ result: { tools: [] } });
  expect(await ask("prompts/list")).toMatchObject({
    error: { code: -32601, message: "Unknown method prompts/list" },
  });
  expect(await (await post(url, call)).json()).toMatchObject({ error: { code: -32602 } });

  const statuses = async (...requests: Promise<Response>[]) =>
    (await Promise.all(requests)).map(({ status }) => status);
  // In order: a GET, broken JSON, a message without an id, which expects no answer, and two wrong
  // addresses. The address is checked before method and body, so the last two give 404 whatever
  // they send.
  expect(
    await statuses(
      fetch(url),
      post(url, "{"),
      post(url, { method: "notifications/initialized" }),
      post(`${url}?x`, {}),
      post(`${url}x`, {}),
    ),
  ).toEqual([405, 400, 202, 404, 404]);
  // Takes back this one address; the server itself goes on running and answers 404.
  close();
  expect(await statuses(post(url, {}))).toEqual([404]);
});

test("holds a call open until its result is there", async () => {
  const { promise, resolve } = Promise.withResolvers<McpToolResult>();
  const { url } = await bridge.open(lent({ result: () => promise }));
  const response = await post(url, namedCall);
  // One keep-alive is written at once and two more at 15 and 30 seconds, which makes the three
  // expected below.
  vi.advanceTimersByTime(40_000);
  resolve({ content: [{ type: "text", text: "found" }] });
  const result = { content: [{ type: "text", text: "found" }] };
  expect(await response.text()).toBe(
    `${": waiting\n\n".repeat(3)}event: message\ndata: ${JSON.stringify({ jsonrpc: "2.0", id: 7, result })}\n\n`,
  );
  // The interval must end with the call, or it would go on writing to a finished response.
  expect(vi.getTimerCount()).toBe(0);
});

test("tells the program of a failure, and the run of a program that has gone", async () => {
  const aborted = vi.fn();
  const { url } = await bridge.open(
    lent({
      result: async (id, name, signal) => {
        // The first call hangs until its client is gone; by the second, aborted has been called,
        // so it fails at once.
        if (aborted.mock.calls.length > 0) throw new Error(`No ${name} for ${id}`);
        await new Promise((resolve) => signal.addEventListener("abort", resolve));
        aborted();
        throw new Error("Nobody hears this");
      },
    }),
  );
  const hangUp = new AbortController();
  // fetch resolves as soon as the headers arrive, so the call is still open when hangUp aborts it.
  await post(url, namedCall, hangUp.signal);
  hangUp.abort();
  await vi.waitFor(() => expect(aborted).toHaveBeenCalledOnce());
  // A failed call reaches the program as a normal result marked isError, not as a JSON-RPC error.
  expect(await (await post(url, namedCall)).text()).toContain(
    '{"content":[{"type":"text","text":"No Read for toolu_1"}],"isError":true}',
  );
});
