/*
 * Starts the backend as its own process, opens it to the network with a password, and visits it as
 * a browser elsewhere would. The cookie from signing in must open both the socket and plain
 * downloads, while the token of the local window opens neither. Turning the share off drops the
 * open connection, and turning it on again doesn't bring the old cookie back to life.
 */
import { once } from "node:events";
import { trialFolder } from "@velmora/core/trial-folder";
import { contract } from "@velmora/protocol/rpc/contract";
import { socketTransport } from "@velmora/protocol/rpc/socket-transport";
import { BackendHost } from "@velmora/testkit/backend-host";
import { checkedClient } from "@velmora/testkit/checked-client";
import { freePort } from "@velmora/testkit/free-port";
import { expect, onTestFinished, test } from "vitest";
import { WebSocket } from "ws";

const program = new URL("../src/backend/main.ts", import.meta.url);
const password = "correct horse battery";

test("a browser signs in with a cookie, which lasts no longer than the share", async () => {
  const host = await BackendHost.start({ program, folder: trialFolder() });
  onTestFinished(() => host.kill());
  const window = host.connect();
  const own = await window.call("auth.setupLocal", { name: "Ada", clientKind: "desktop" });
  const port = await freePort();
  const share = (enabled: boolean) => window.call("network.set", { enabled });
  const { username, addresses } = await window.call("network.set", {
    enabled: true,
    port,
    password,
  });
  expect(addresses.every((address) => address.endsWith(`:${port}`))).toBe(true);

  const address = `http://localhost:${port}`;
  const body = JSON.stringify({ username, password });
  const signedIn = await fetch(`${address}/api/auth/login`, { method: "POST", body });
  // A Cookie header takes the bare pair, so the attributes are cut off: "a=b; Path=/" becomes
  // "a=b".
  const Cookie = signedIn.headers.getSetCookie()[0]?.split(";")[0] ?? "";
  const Authorization = `Bearer ${own.token}`;
  // Resolves as soon as the socket is open, which happens even for somebody who isn't signed in;
  // the refusal comes with their first call.
  const open = async (headers: Record<string, string>) => {
    const socket = new WebSocket(`${address}/api/ws`, { headers });
    await once(socket, "open");
    return { socket, call: checkedClient(contract, socketTransport(socket)).call };
  };
  const browser = await open({ Cookie });
  const dataBase64 = Buffer.from("0123456789").toString("base64");
  const file = { name: "digits.txt", mime: "text/plain", dataBase64 };
  const { blob } = await browser.call("files.upload", file);

  const read = (headers: Record<string, string>) =>
    fetch(`${address}/api/blobs/${blob}`, { headers });
  expect(await (await read({ Cookie })).text()).toBe("0123456789");
  // A range without a start counts from the end: the last 3 of the 10 bytes.
  expect(await (await read({ Cookie, Range: "bytes=-3" })).text()).toBe("789");
  // A window of this computer signed in without a password: its token opens nothing from outside.
  expect((await read({ Authorization })).status).toBe(401);
  const stranger = await open({ Authorization });
  await expect(stranger.call("account.get", {})).rejects.toThrow("Sign in to continue.");

  // Listens before the share is turned off, as the event could otherwise pass before anybody waits
  // for it.
  const closed = once(browser.socket, "close");
  await share(false);
  await closed;
  // Nobody listens at the port now, so fetch itself fails. After the next step the server answers
  // again at the same port, and its 401 means that the cookie has lost its worth.
  await expect(read({ Cookie })).rejects.toThrow("fetch failed");
  await share(true);
  expect((await read({ Cookie })).status).toBe(401);
});
