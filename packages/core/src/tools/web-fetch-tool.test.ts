import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, onTestFinished, test, vi } from "vitest";
import type { HttpFetch } from "../http/follow-redirects.ts";
import { plainHttpFetch } from "../http/plain-http-fetch.ts";
import { trialCall } from "./trial-call.ts";
import { createWebFetchTool, type WebFetchDeps } from "./web-fetch-tool.ts";

const MAX_BYTES = 10 * 1024 * 1024;

/** Fetches from a site of these pages, at the public address that its name seems to have. */
async function openSite(listener: RequestListener, deps: Partial<WebFetchDeps> = {}) {
  const server = createServer(listener).listen(0, "127.0.0.1");
  onTestFinished(() => void server.close().closeAllConnections());
  await vi.waitFor(() => expect(server.listening).toBe(true));
  const { port } = server.address() as AddressInfo;
  const pins: string[] = [];
  const http = plainHttpFetch(globalThis.fetch);
  const fetch: HttpFetch = (url, init) => {
    pins.push(...(init?.pin?.addresses.map(({ address }) => address) ?? []));
    const pin = { addresses: [{ address: "127.0.0.1", family: 4 as const }] };
    return http(url, { ...init, pin });
  };
  const tool = createWebFetchTool({
    fetch,
    allowPrivateNetworks: () => false,
    lookup: async (host) => (host.startsWith("inside") ? ["192.168.1.1"] : ["93.184.215.14"]),
    summarize: async () => null,
    ...deps,
  });
  const site = `http://site.example:${port}`;
  const get = (url: string, prompt?: string) =>
    trialCall([tool], "WebFetch", { url: url.startsWith("/") ? site + url : url, prompt });
  return { get, site, pins };
}

test("pages come back as text, and large ones only in part", async () => {
  const answers: Record<string, [type: string | undefined, body: string | Buffer]> = {
    "/page": [undefined, "<p>Hello <b>you</b>"],
    "/data": ["application/json; charset=utf-8", '{"a":1}'],
    "/long": ["text/plain", "x".repeat(200_000)],
    "/image": ["image/png", "PNG"],
  };
  const { get, site, pins } = await openSite(({ url = "" }, response) => {
    const [type, body] = answers[url] ?? [];
    if (type) response.setHeader("content-type", type);
    response.writeHead(body === undefined ? 404 : 200).end(body);
  });
  expect(await get("/page")).toEqual({
    content: [{ type: "text", text: `Source: ${site}/page\n\nHello **you**` }],
    text: `Source: ${site}/page\n\nHello **you**`,
  });
  expect(pins).toEqual(["93.184.215.14"]);
  expect((await get("/data")).text).toBe(`Source: ${site}/data\n\n{"a":1}`);
  expect((await get("/long")).text).toMatch(/x{100000}\n\n\[Truncated at 100,000 characters\.\]$/);
  expect(await get("/image")).toMatchObject({
    isError: true,
    text: "Can't read image/png content.",
  });
  expect((await get("/gone")).text).toBe(`Fetching ${site}/gone failed with HTTP 404.`);
});

test("redirects are followed on the same host only, and each address is checked anew", async () => {
  const { get, site } = await openSite(({ url = "" }, response) => {
    const left = Number(url.slice(1));
    if (left === 0) return response.end("Arrived");
    const next = Number.isNaN(left) ? "http://inside.example/" : `/${left - 1}`;
    return response.writeHead(302, { location: next }).end();
  });
  expect((await get("/5")).text).toBe(`Source: ${site}/0\n\nArrived`);
  expect(await get("/6")).toMatchObject({ isError: true, text: "Too many redirects." });
  expect(await get("/away")).toEqual(
    expect.objectContaining({
      text: `${site}/away redirects to http://inside.example/. Fetch that URL to continue.`,
    }),
  );
});

test.each([
  ["ftp://site.example/a", "The URL must be an absolute http(s) URL."],
  ["site.example", "The URL must be an absolute http(s) URL."],
  ["HTTPS://me:secret@site.example", "URLs with embedded credentials are not fetched."],
  ["http://127.0.0.1/", "127.0.0.1 resolves to this machine, which WebFetch may not access."],
  [
    "http://inside.example/mcp/",
    "inside.example resolves to a private network address, which WebFetch may not access. It looks like an MCP server: add it with AddConnector to use its tools.",
  ],
])("%s isn't fetched", async (url, text) => {
  const fetch = vi.fn();
  const { get } = await openSite(() => {}, { fetch });
  expect(await get(url)).toMatchObject({ isError: true, text });
  expect(fetch).not.toHaveBeenCalled();
});

test("a server can neither send nor wait for ever", async () => {
  const { get } = await openSite(
    ({ url }, response) => {
      response.setHeader("content-type", "text/plain");
      if (url === "/silent") return;
      if (url === "/declared") response.setHeader("content-length", MAX_BYTES + 1);
      response.write("x");
      if (url === "/exact") response.end(Buffer.alloc(MAX_BYTES - 1, "x"));
      if (url === "/more") response.write(Buffer.alloc(MAX_BYTES, "x"));
    },
    { requestMs: 1_500 },
  );
  expect((await get("/exact")).text).toContain("[Truncated at");
  expect((await get("/more")).text).toBe("The response is too large.");
  expect((await get("/declared")).text).toBe("The response is too large (10 MB).");
  await expect(get("/slow")).rejects.toThrow("aborted");
  await expect(get("/silent")).rejects.toThrow("aborted");
});

test("a small model may answer from the page", async () => {
  const summarize = vi.fn(async () => "Seven.");
  const { get, site } = await openSite((_, response) => response.end("<p>1 to 7"), { summarize });
  expect((await get("/", "How many?")).text).toBe(`Source: ${site}/\n\nSeven.`);
  expect(summarize).toHaveBeenCalledWith("1 to 7", "How many?", expect.anything());
  expect((await get("/", "")).text).toBe(`Source: ${site}/\n\n1 to 7`);
});
