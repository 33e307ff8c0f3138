/*
 * Tests the sign-ins in two ways: with a real browser against two small local servers, one as the
 * server and one as the provider, and with a scripted window that shows how calls for the same or
 * another provider affect each other. The first follows cookies and redirects to the end; the
 * second checks the order in which windows open, gain focus and close.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { chromiumPath } from "@velmora/testkit/chromium";
import { expect, onTestFinished, test } from "vitest";
import { IdentitySignIns } from "./identity-sign-ins.ts";
import type { SignIn } from "./sign-in-window.ts";

type Answer = (request: IncomingMessage, response: ServerResponse) => void;

const go = (to: string): Answer => {
  return (_, response) => response.writeHead(302, { Location: to }).end();
};

async function listen(pages: Readonly<Record<string, Answer>>): Promise<string> {
  const server = createServer((request, response) => {
    // Pages are found by path alone, so /back?code=1 is answered by "/back".
    const page = pages[request.url?.split("?")[0] ?? ""];
    if (page) page(request, response);
    else response.writeHead(404).end();
  });
  // Port 0 lets the system pick a free one, which the address below then tells.
  await new Promise<void>((resolve) => server.listen(0, resolve));
  onTestFinished(() => {
    // Connections that a browser keeps open would otherwise delay the server's end.
    server.closeAllConnections();
    server.close();
  });
  return `http://localhost:${(server.address() as AddressInfo).port}`;
}

const json = (status: number, body: unknown): Answer => {
  return (_, response) => response.writeHead(status).end(JSON.stringify(body));
};

test.skipIf(!chromiumPath)(
  "a sign-in ends where the server sends the person back",
  {
    timeout: 60_000,
  },
  async () => {
    // Read anew at each visit to /back, so the test can change how the next sign-in ends.
    let back = "/";
    const cookies: (string | undefined)[] = [];
    const server: string = await listen({
      "/api/auth/oidc/acme/start": (request, response) => {
        cookies.push(request.headers.cookie);
        // Bound to /back, so the browser sends it there and not to the server's other pages.
        response.setHeader("Set-Cookie", "state=s1; Path=/back; HttpOnly; SameSite=Lax");
        response.end(JSON.stringify({ url: `${provider}/login` }));
      },
      "/back": (request, response) => {
        cookies.push(request.headers.cookie);
        go(back)(request, response);
      },
      "/api/auth/oidc/gone/start": json(404, { code: "unknown", message: "No such provider." }),
      "/api/auth/oidc/lost/start": json(200, { url: "http://localhost:9/" }),
    });
    // The two servers refer to each other. That works because the handlers read these names when a
    // request comes, after both are set.
    const provider: string = await listen({
      // The person's own click would do the same.
      "/login": (_, response) => {
        response.setHeader("Content-Type", "text/html");
        // The extra window has to be closed without ending the sign-in, which goes on in the first
        // page through /done and /back to the front page.
        response.end("<script>window.open('/pop'); location = '/done'</script>");
      },
      "/done": go(`${server}/back?code=1`),
    });
    const signIns = new IdentitySignIns({
      program: () => chromiumPath ?? null,
      env: process.env,
      isHidden: true,
      fetch,
    });
    const connect = (id: string) =>
      signIns.connect({ serverUrl: server, token: "t1" }, { id, name: "Acme" });

    expect(await connect("acme")).toEqual({ status: "connected" });
    expect(cookies[0]).toBe("velmora_session=t1");
    // Both cookies must have reached the browser. They are sorted because their order doesn't
    // matter.
    expect(cookies[1]?.split("; ").sort()).toEqual(["state=s1", "velmora_session=t1"]);

    back = "/?signIn=taken";
    expect(await connect("acme")).toEqual({ status: "failed", code: "taken" });
    expect(await connect("gone")).toEqual({
      status: "failed",
      code: "unknown",
      message: "No such provider.",
    });
    // The start succeeds here but the page can't be opened, so the message comes from the failed
    // navigation.
    expect(await connect("lost")).toMatchObject({
      status: "failed",
      message: expect.stringMatching(/^Couldn’t open Acme: /),
    });
  },
);

test("a sign-in for one provider never gets another's outcome", async () => {
  const server = await listen({
    "/api/auth/oidc/acme/start": json(200, { url: "https://acme.test/" }),
    "/api/auth/oidc/other/start": json(200, { url: "https://other.test/" }),
  });
  // One log for opened addresses and focus calls, so their order can be compared.
  const opened: string[] = [];
  // Set again by each window that opens, so in the end it finishes the second provider's.
  let finish = () => {};
  const signIns = new IdentitySignIns({
    program: () => "browser",
    env: {},
    isHidden: true,
    fetch,
    open: ({ url }: SignIn) => {
      opened.push(url);
      const outcome = Promise.withResolvers<{ status: "cancelled" } | { status: "connected" }>();
      finish = () => outcome.resolve({ status: "connected" });
      return {
        outcome: outcome.promise,
        focus: () => opened.push("focus"),
        close: () => outcome.resolve({ status: "cancelled" }),
      };
    },
  });
  const connect = (id: string) =>
    signIns.connect({ serverUrl: server, token: "t" }, { id, name: id });
  const first = connect("acme");
  // The window opens after the server's answer to the start; the next calls must find it open.
  await expect.poll(() => opened).toEqual(["https://acme.test/"]);
  // Joins the first call and focuses its window, so when the other provider takes over, both end
  // as cancelled.
  const same = connect("acme");
  const second = connect("other");
  expect(await first).toEqual({ status: "cancelled" });
  expect(await same).toEqual({ status: "cancelled" });
  await expect.poll(() => opened).toEqual(["https://acme.test/", "focus", "https://other.test/"]);
  finish();
  expect(await second).toEqual({ status: "connected" });
});
