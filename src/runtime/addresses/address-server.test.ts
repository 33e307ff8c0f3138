/*
 * Runs a real AddressServer on a free port and speaks to it over raw HTTP, the way a browser
 * speaks to its proxy. Plain requests come first, then CONNECT tunnels that carry a WebSocket
 * upgrade. Both are tried with the right password, with a wrong one and for a foreign host. The
 * list of taken sockets is shared by the tunnel checks, so their order matters.
 */
import { request } from "node:http";
import { connect } from "node:net";
import { text } from "node:stream/consumers";
import { expect, onTestFinished, test } from "vitest";
import { AddressServer } from "./address-server.ts";

test("only the browser with the password gets pages and sockets, and only the app's own", async () => {
  const taken: string[] = [];
  const server = new AddressServer("http://app.localhost/held");
  server.serve({
    sites: { "app.localhost": async ({ url }) => new Response(`page ${new URL(url).pathname}`) },
    takeSocket: ({ url = "" }, socket) => {
      taken.push(url);
      socket.end();
    },
  });
  const port = await server.listen();
  onTestFinished(() => server.close());
  const credentials = Buffer.from(`${server.user}:${server.password}`).toString("base64");

  const get = (path: string, authorization = `Basic ${credentials}`) =>
    new Promise((resolve, reject) => {
      const headers = { "Proxy-Authorization": authorization };
      request({ port, path, headers }, async (answer) => {
        resolve([answer.statusCode, await text(answer)]);
      })
        .on("error", reject)
        .end();
    });
  expect(await get("http://app.localhost/a?b")).toEqual([200, "page /a"]);
  expect(await get("http://app.localhost/a", "")).toMatchObject([407, ""]);
  // This value is shorter than the expected credentials, so the length check refuses it before any
  // bytes are compared.
  expect(await get("http://app.localhost/a", "Basic eDp5")).toMatchObject([407, ""]);
  expect(await get("http://example.com/")).toMatchObject([403, expect.anything()]);
  // A path alone doesn't parse as a URL, so even the right password gets 403.
  expect(await get("/a")).toMatchObject([403, expect.anything()]);

  const tunnel = async (host: string, authorization: string) => {
    const socket = connect(port, "127.0.0.1");
    socket.write(`CONNECT ${host}:80 HTTP/1.1\r\nProxy-Authorization: ${authorization}\r\n\r\n`);
    // Sent without waiting for the answer to CONNECT, so these bytes may reach the server together
    // with it.
    socket.write(
      "GET /port/x HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n",
    );
    return (await text(socket)).split("\r\n", 1)[0];
  };
  expect(await tunnel("app.localhost", "Basic eDp5")).toContain(" 407 ");
  expect(await tunnel("example.com", `Basic ${credentials}`)).toContain(" 403 ");
  // Neither refused tunnel may have reached takeSocket.
  expect(taken).toEqual([]);
  expect(await tunnel("app.localhost", `Basic ${credentials}`)).toContain(" 200 ");
  expect(taken).toEqual(["/port/x"]);
});
