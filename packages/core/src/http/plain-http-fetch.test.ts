/*
 * Runs plainHttpFetch against real servers on the loopback address, with a fallback that records
 * requests instead of sending them. A test can thus tell whether a request was made directly or
 * handed on. The servers gather in one list and are closed after the last test, while the record
 * of the fallback is emptied after each one.
 */
import { once } from "node:events";
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { gzipSync } from "node:zlib";
import { afterAll, afterEach, expect, test } from "vitest";
import type { HttpFetch } from "./follow-redirects.ts";
import { plainHttpFetch } from "./plain-http-fetch.ts";

const servers: Server[] = [];
afterAll(() => {
  // Closing alone would wait for open connections, and some handlers never finish their answer.
  for (const server of servers) server.close().closeAllConnections();
});

/** The address of a new server. */
async function serve(handler: RequestListener): Promise<string> {
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  const server = createServer(handler).listen(0, "127.0.0.1");
  servers.push(server);
  await once(server, "listening");
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/**
 * Sends back what arrived, so that a test can check the request as the server saw it.
 */
const echo: RequestListener = async (request, response) => {
  const { method, url, headers } = request;
  response.end(JSON.stringify({ method, url, headers, body: (await request.toArray()).join("") }));
};

/** Stands for the platform's client: notes what it is asked for. */
const handedOn: [unknown, Parameters<HttpFetch>[1]][] = [];
const fallback: HttpFetch = async (input, init) => {
  handedOn.push([String(input), init]);
  return new Response("from the fallback");
};
// Emptied in place, because the fallback keeps adding to this same array.
afterEach(() => void handedOn.splice(0));
const plain = plainHttpFetch(fallback);

test("only plain HTTP and pinned requests are made here", async () => {
  const url = await serve(echo);
  const pin = { addresses: [{ address: "127.0.0.1", family: 4 } as const] };
  const pinnedOnly = plainHttpFetch(fallback, { pinnedOnly: true });
  const options = { method: "POST", body: "hi", headers: { "X-A": "1" } };
  for (const method of ["POST", "DELETE"]) {
    expect(await (await plain(url, { ...options, method })).json()).toMatchObject({
      method,
      headers: { "x-a": "1", "content-length": "2" },
      body: "hi",
    });
  }
  // Names under .invalid never resolve, so a status of 200 shows that the connection went to the
  // pinned address.
  const rebound = url.replace("127.0.0.1", "rebound.invalid");
  expect((await pinnedOnly(rebound, { pin })).status).toBe(200);
  const encryptedToo = plainHttpFetch(fallback, { encryptedToo: true });
  // The server speaks no TLS, so the attempt has to fail. An answer would mean that the fallback
  // had been asked.
  await expect(encryptedToo(url.replace("http", "https"))).rejects.toThrow("fetch failed");
  expect(handedOn).toEqual([]);
  // From here on requests belong to the fallback: one lacks a pin, the other is encrypted.
  await pinnedOnly(url);
  await plain("https://api.test/v1", options);
  expect(handedOn).toMatchObject([
    [`${url}/`, {}],
    ["https://api.test/v1", options],
  ]);
});

test("redirects turn a form's answer into a page, keep an upload, and end somewhere", async () => {
  const url = await serve((request, response) => {
    // The path tells the server what to do: "/302/next" answers 302 with the location "/next", and
    // a path without a leading status is echoed.
    const [, status, target] = /^\/(3\d\d)(.*)$/.exec(request.url ?? "") ?? [];
    if (!status) return echo(request, response);
    response.writeHead(Number(status), { location: target || request.url }).end("moved");
  });
  const post = async (path: string) =>
    (await plain(url + path, { method: "POST", body: "{}" })).json();
  expect(await post("/302/next")).toMatchObject({ method: "GET", url: "/next", body: "" });
  expect(await post("/307/next")).toMatchObject({ method: "POST", url: "/next", body: "{}" });
  // Each answer takes one "/301" off the path, so five redirects reach "/end" and a sixth is one
  // too many.
  const five = "/301".repeat(5);
  expect((await plain(`${url}${five}/end`)).status).toBe(200);
  await expect(plain(`${url}${five}/301/end`)).rejects.toMatchObject({
    message: "fetch failed",
    cause: { message: "redirect count exceeded" },
  });
  // The location becomes a file address, which a redirect must not lead to.
  await expect(plain(`${url}/302file:///etc/passwd`)).rejects.toThrow("fetch failed");
  expect((await plain(`${url}/302/next`, { redirect: "manual" })).status).toBe(302);
  const pin = { addresses: [{ address: "127.0.0.1", family: 4 } as const] };
  // With a pin the redirect itself comes back, since the next address has to be checked before
  // anyone connects to it.
  expect((await plain(`${url}/302/next`, { pin })).headers.get("location")).toBe("/next");
});

test("another host gets no keys, whoever follows the redirect", async () => {
  // This server differs from the next one only by its port, which is enough to count as another
  // host.
  const target = await serve(echo);
  const moved = await serve((request, response) => {
    // The path without its first slash is the target, so each request names where it is sent.
    response.writeHead(308, { location: request.url?.slice(1) }).end();
  });
  const headers = { "x-api-key": "secret", authorization: "Bearer secret", accept: "text/plain" };
  const answer = await (await plain(`${moved}/${target}`, { headers })).json();
  expect(answer).toMatchObject({ headers: { accept: "text/plain" } });
  expect(JSON.stringify(answer)).not.toContain("secret");

  // The encrypted address of the same host name still gets the keys, although the port changes;
  // the other host gets only the harmless header.
  await plain(`${moved}/https://127.0.0.1/secure`, { headers });
  await plain(`${moved}/https://elsewhere.test/`, { headers });
  const sent = handedOn.map(([url, init]) => [url, Object.fromEntries(new Headers(init?.headers))]);
  expect(sent).toEqual([
    ["https://127.0.0.1/secure", headers],
    ["https://elsewhere.test/", { accept: "text/plain" }],
  ]);

  // Here the redirect comes from the fallback's side, and the headers have to be cut down just the
  // same.
  const platform: HttpFetch = async (input, init) =>
    String(input) === "https://api.test/"
      ? new Response(null, { status: 302, headers: { location: "https://cdn.test/" } })
      : Response.json(Object.fromEntries(new Headers(init?.headers)));
  const followed = await plainHttpFetch(platform)("https://api.test/", { headers });
  expect(await followed.json()).toEqual({ accept: "text/plain" });
});

test("compressed answers are decoded, and answers without a body are empty", async () => {
  const url = await serve((request, response) => {
    if (request.url === "/none") return response.writeHead(204).end();
    const body = gzipSync("hello ".repeat(1000));
    response.setHeader("set-cookie", ["a=1", "b=2"]);
    // The upper-case name checks that the encoding is recognised in any case.
    response.writeHead(200, { "content-encoding": "GZIP", "content-length": body.length });
    response.end(body);
  });
  const answer = await plain(url);
  expect(await answer.text()).toBe("hello ".repeat(1000));
  expect(answer.headers.getSetCookie()).toEqual(["a=1", "b=2"]);
  // That length counted the compressed bytes, so it would be wrong for the decoded body.
  expect([...answer.headers.keys()]).not.toContain("content-length");
  expect((await plain(`${url}/none`)).body).toBeNull();
  expect(await (await plain(url, { method: "HEAD" })).text()).toBe("");
});

test("silence ends a request before and after its headers, but a slow answer is fine", async () => {
  const url = await serve(async (request, response) => {
    if (request.url === "/never") return;
    // The first write also sends the headers, so "/stuck" falls silent in the middle of its body.
    response.write("a");
    if (request.url === "/stuck") return;
    // Five pauses of 200 ms last longer than the limit of 800 ms together, but no single one
    // reaches it. The limit is on silence, not on the whole answer.
    for (let piece = 0; piece < 5; piece += 1) {
      await new Promise((done) => setTimeout(done, 200));
      response.write("b");
    }
    response.end();
  });
  const patient = plainHttpFetch(fallback, { idleMs: 800 });
  // 800 ms is shown as 0 minutes in the message; idleMs keeps the exact value.
  const silent = { name: "NoResponseError", message: "No response for 0 minutes", idleMs: 800 };
  await Promise.all([
    expect(patient(`${url}/slow`).then((answer) => answer.text())).resolves.toBe("abbbbb"),
    expect(patient(`${url}/never`)).rejects.toMatchObject(silent),
    expect(patient(`${url}/stuck`).then((answer) => answer.text())).rejects.toMatchObject(silent),
  ]);
});

test("a cancellation and a lost connection end the request and the body", async () => {
  const hungUp: string[] = [];
  const url = await serve((request, response) => {
    // Notes each request whose connection ended, which shows that a cancellation reaches the
    // server.
    response.on("close", () => hungUp.push(request.url ?? ""));
    if (request.url === "/wait") return;
    response.write("a");
    if (request.url === "/reset") setTimeout(() => response.destroy(), 50);
  });
  const stop = new AbortController();
  const { signal } = stop;
  // Not awaited, because no headers ever arrive. The three requests are stopped at different
  // stages: before the headers, while the body is read, and before anyone reads it.
  const waiting = plain(`${url}/wait`, { signal });
  const body = (await plain(`${url}/stream`, { signal })).text();
  const unread = await plain(`${url}/unread`, { signal });
  stop.abort(new Error("no longer wanted"));
  // The last request starts with a signal that is already aborted. The expected name is AbortError
  // although the abort was given a reason of its own.
  for (const each of [waiting, body, unread.text(), plain(url, { signal })]) {
    await expect(each).rejects.toMatchObject({ name: "AbortError" });
  }
  // The server notices the closed connections a little later and in no fixed order, hence the
  // polling and the sorting.
  await expect.poll(() => hungUp.toSorted()).toEqual(["/stream", "/unread", "/wait"]);

  const reset = (await plain(`${url}/reset`)).text();
  await expect(reset).rejects.toMatchObject({ name: "TypeError", message: "terminated" });
  const gone = await serve(echo);
  // Takes the newest server off the list and closes it, so nothing listens on its port any more.
  servers.pop()?.close();
  await expect(plain(gone)).rejects.toMatchObject({
    message: "fetch failed",
    cause: { code: "ECONNREFUSED" },
  });
});
