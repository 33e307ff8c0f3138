/*
 * Checks the sentences that a person gets when the server can't be reached. The table gives
 * made-up errors and a platform straight to `describeFailure`. The second test sends `diagnose` to
 * a real HTTP server on the loopback address, changes its status between the calls and closes it
 * before the last one.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { describeFailure, diagnose } from "./link-problem.ts";

const SERVER = "https://our.example:8443/base";
/**
 * Shaped like the errors of Node's fetch, which keep the system's code and message in `cause`.
 */
const failure = (code: string, message = "") =>
  new TypeError("fetch failed", { cause: Object.assign(new Error(message), { code }) });

test.each([
  [failure("ENOTFOUND"), "linux", "There is no server named our.example:8443 on this network."],
  [failure("ECONNREFUSED"), "linux", "our.example:8443 refused the connection."],
  [new DOMException("", "TimeoutError"), "linux", "our.example:8443 didn't answer in time."],
  [failure("EHOSTUNREACH"), "linux", "our.example:8443 can't be reached from this computer's"],
  [failure("EPERM", "denied"), "linux", "Couldn't connect to our.example:8443: denied."],
  [failure("EPERM"), "darwin", "macOS isn't letting Velmora reach our.example:8443."],
  [
    failure("DEPTH_ZERO_SELF_SIGNED_CERT"),
    "linux",
    "our.example:8443's security certificate isn't trusted (DEPTH_ZERO_SELF_SIGNED_CERT).",
  ],
  [new Error("Odd"), "linux", "Couldn't connect to our.example:8443."],
])("%o on %s is told as: %s", (error, platform, message) => {
  const problem = describeFailure(error, SERVER, platform);
  expect(problem.message).toContain(message);
  // Turns false into undefined, because `localNetwork` is left out on other platforms.
  expect(problem.localNetwork).toBe(platform === "darwin" || undefined);
});

test("the health address tells whether the network or the live connection fails", async () => {
  let status = 200;
  // The handler reads `status` at each request, so setting the variable is enough to change the
  // next answer. Closing each connection keeps none open that would hold up the server's end.
  const server = createServer((_request, response) =>
    response.writeHead(status, { location: "/elsewhere", connection: "close" }).end("hello"),
  ).listen(0, "127.0.0.1");
  onTestFinished(() => void server.close());
  await once(server, "listening");
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  expect(await diagnose(url)).toMatchObject({ code: "WEBSOCKET" });
  status = 301;
  expect(await diagnose(url)).toMatchObject({ code: "HTTP_301" });
  status = 404;
  expect(await diagnose(url)).toEqual({
    code: "HTTP_404",
    message:
      "The address answered HTTP 404, which is not a Velmora server's health check. Check the address.",
  });
  // Nothing listens on the port any more, so the last look meets a refused connection instead of a
  // status.
  server.close();
  expect(await diagnose(url)).toMatchObject({ code: "ECONNREFUSED" });
});
