/*
 * Drives the whole sign-in against a scripted server, with secrets in memory and a clock that
 * moves only when a test moves it. `start` sets up these three and opens an instance; `open` makes
 * further ones over the same secrets, which is how the tests show what survives a restart. Work
 * that goes on in the background, such as polling, is awaited with `vi.waitFor`, since moving the
 * clock only wakes it. Callbacks arrive at a real loopback server, so those tests use real ports.
 */
import { createServer } from "node:net";
import { madeJwt } from "@velmora/testkit/model-server/made-jwt";
import type { ModelServer } from "@velmora/testkit/model-server/model-server";
import type { Rule, Step } from "@velmora/testkit/model-server/script";
import { expect, onTestFinished, test, vi } from "vitest";
import { HeldClock } from "../../scripted-clock.ts";
import type { NewSecret } from "../../secrets/secret-store.ts";
import { trialServer } from "../trial-server.ts";
import { ChatGptAuth, ChatGptSignedOut } from "./chatgpt-auth.ts";

let server: ModelServer;

class Secrets {
  readonly values = new Map<string, string>();
  get = async (id: string) => this.values.get(id);
  delete = (id: string) => void this.values.delete(id);
  set = async ({ id = "", value }: NewSecret) => {
    // Storing takes a turn of the event loop while deleting is immediate, so writes that weren't
    // queued could land in the wrong order.
    await new Promise(setImmediate);
    this.values.set(id, value);
    return id;
  };
}

async function start(rules: Rule[] = [], secrets = new Secrets()) {
  server = await trialServer({ rules });
  const clock = new HeldClock();
  const open = (more = {}) => {
    // Port 0 keeps the tests from competing for one port; `more` lets a test name its own.
    const deps = { fetch: server.fetch, secrets, clock, port: 0, ...more };
    const auth = new ChatGptAuth(deps);
    // Disposing ends an open attempt, so a test that leaves one behind doesn't keep its port.
    onTestFinished(() => auth.dispose());
    return auth;
  };
  return { auth: open(), open, clock, secrets };
}

const tokenRequests = () => server.log.filter(({ path }) => path.endsWith("/oauth/token")).length;

test("a browser on this computer signs in, and the sign-in stays", async () => {
  const { auth, open, clock } = await start();
  expect(await auth.status()).toMatchObject({ signedIn: false, signingIn: false });
  await expect(auth.credentials()).rejects.toThrow("Sign in with ChatGPT in Settings");

  const { url } = await auth.signIn();
  const back = new URL(url).searchParams.get("redirect_uri") ?? "";
  // A callback with the wrong state must be turned away without ending the attempt, which is still
  // open below.
  const foreign = await fetch(`${back}?code=1&state=foreign`);
  expect([foreign.status, await foreign.text()]).toEqual([
    400,
    expect.stringContaining("Not this sign-in"),
  ]);
  expect(await auth.status()).toMatchObject({ signingIn: true });
  // The scripted server plays the browser: it follows the authorize page to the callback, and the
  // text is that of the page shown last.
  expect(await (await server.fetch(url)).text()).toContain("<h1>You are signed in</h1>");

  expect(await auth.status()).toEqual({
    available: true,
    signedIn: true,
    signingIn: false,
    email: "person@example.com",
    plan: "plus",
    limits: {
      primary: { usedPercent: 12, windowMinutes: 300, resetsAt: expect.any(Number) },
      secondary: { usedPercent: 40, windowMinutes: 10_080, resetsAt: expect.any(Number) },
    },
  });
  const credentials = await auth.credentials();
  // A second instance has nothing in memory, so equal credentials prove that they were stored.
  expect(await open().credentials()).toEqual(credentials);

  // Signing in again renews all but the installation's id.
  await server.fetch((await auth.signIn()).url);
  const { installationId, accessToken } = await auth.credentials();
  expect(installationId).toBe(credentials.installationId);
  expect(accessToken).not.toBe(credentials.accessToken);
  // Ten minutes is past the five that an attempt may last. The timers of the two finished attempts
  // must not report a timeout now.
  clock.pass(10 * 60_000);
  expect((await auth.status()).error).toBeUndefined();
});

test("tells why the browser didn't sign in", async () => {
  const { auth, open, clock } = await start([
    { match: { route: "/oauth/token" }, reply: [{ fault: "error", status: 500 }] },
  ]);
  const failure = async () => (await auth.status()).error;
  const { searchParams } = new URL((await auth.signIn()).url);
  // Carries the right state, so the error counts as the answer to this very sign-in.
  const back = `${searchParams.get("redirect_uri")}?state=${searchParams.get("state")}`;
  expect((await fetch(`${back}&error=access_denied`)).status).toBe(400);
  expect(await failure()).toBe("ChatGPT did not sign you in (access_denied).");

  // Here the browser does bring a code, and it is the exchange for tokens that fails. Page and
  // status must both tell of it.
  const response = await server.fetch((await auth.signIn()).url);
  expect([response.status, await response.text()]).toEqual([
    500,
    expect.stringContaining("Velmora could not finish the sign-in."),
  ]);
  expect(await failure()).toBe("ChatGPT's sign-in answered 500.");

  await auth.signIn();
  // Starting again clears the failure of the attempt before.
  expect(await failure()).toBeUndefined();
  clock.pass(5 * 60_000);
  await vi.waitFor(async () => expect(await failure()).toMatch(/^The sign-in timed out/));

  // Holds a real port, so that listening there fails with the system's own error.
  const taken = createServer().listen(0, "127.0.0.1");
  await new Promise((resolve) => taken.once("listening", resolve));
  const { port } = taken.address() as { port: number };
  await expect(open({ port }).signIn()).rejects.toThrow(`Port ${port} is in use`);
  taken.close();
});

test("a sign-in can be started again at the same port", async () => {
  const { open } = await start();
  // Finds a free port by opening one and closing it again, because port 0 would give each sign-in
  // a different one.
  const probe = createServer().listen(0, "127.0.0.1");
  await new Promise((resolve) => probe.once("listening", resolve));
  const { port } = probe.address() as { port: number };
  await new Promise((resolve) => probe.close(resolve));
  const auth = open({ port });
  await auth.signIn();
  // The second start cancels the first and needs its port at once, so it succeeds only if
  // cancelling has let go of the port.
  const { url } = await auth.signIn();
  expect((await server.fetch(url)).status).toBe(200);
  expect(await auth.status()).toMatchObject({ signedIn: true });
});

const devicePath = "/api/accounts/deviceauth";

test("a server signs in with a code that the person enters elsewhere", async () => {
  const { auth, clock } = await start([
    {
      match: { route: `${devicePath}/token`, use: 1 },
      reply: [{ fault: "error", status: 403 }],
    },
  ]);
  const device = await auth.signInDevice();
  expect(device).toEqual({
    url: "https://auth.openai.com/codex/device",
    userCode: expect.stringMatching(/^[\dA-F]{8}$/),
  });
  expect(await auth.status()).toMatchObject({ signingIn: true, device });
  await vi.waitFor(async () => {
    // Each try moves the clock by a second until the pause between two questions is over.
    clock.pass(1000);
    expect(await auth.status()).toMatchObject({ signedIn: true, signingIn: false });
  });
});

test.each<[string, string, Step, string]>([
  ["an interval that is a number", "usercode", { json: { interval: 5 } }, "not start"],
  ["no code", "usercode", { fault: "error", status: 500 }, "not start"],
  ["a failed question", "token", { fault: "error", status: 500 }, "not complete"],
  ["half an answer", "token", { json: { authorization_code: "1" } }, "not complete"],
])("a device sign-in ends with %s", async (_, path, answer, failure) => {
  const usual = { device_auth_id: "1", user_code: "A" };
  // The JSON cases change one field of a complete answer, so only what the title names can be the
  // cause.
  const step = "json" in answer ? { json: { ...usual, ...(answer.json as object) } } : answer;
  const { auth } = await start([{ match: { route: `${devicePath}/${path}` }, reply: [step] }]);
  // Failures of `usercode` reject here. Those of `token` come after the code was handed out, so
  // this call succeeds and the status alone tells of them.
  await auth.signInDevice().catch((error: Error) => expect(error.message).toContain(failure));
  await vi.waitFor(async () =>
    expect(await auth.status()).toMatchObject({
      signingIn: false,
      error: expect.stringContaining(`ChatGPT could ${failure} device sign-in.`),
    }),
  );
});

test("a device sign-in that nobody completes ends, and says so", async () => {
  const { auth, clock } = await start([
    { match: { route: `${devicePath}/token` }, reply: [{ fault: "silence" }] },
  ]);
  await auth.signInDevice();
  // The question to the service still hangs. The timeout has to cut it off, and its message must
  // win over that of the failed question.
  clock.pass(15 * 60_000);
  await vi.waitFor(async () => {
    const { signingIn, error } = await auth.status();
    expect([signingIn, error]).toEqual([false, expect.stringContaining("after 15 minutes")]);
  });
});

test("a cancelled device sign-in leaves nothing behind, whatever is on the way", async () => {
  const { auth } = await start([
    { match: { route: `${devicePath}/usercode`, use: 1 }, reply: [{ fault: "silence" }] },
    { match: { route: `${devicePath}/token` }, reply: [{ fault: "silence" }] },
  ]);
  const cancelled = expect(auth.signInDevice()).rejects.toThrow("sign-in was cancelled.");
  // Waits until the request for a code is under way, so that the cancel hits it midway.
  await vi.waitFor(() => expect(server.log).toHaveLength(1));
  auth.cancel();
  await cancelled;
  // The second attempt gets its code, since only the first request is met with silence. This
  // cancel then hits the polling.
  await auth.signInDevice();
  auth.cancel();
  const { signedIn, signingIn, error } = await auth.status();
  expect([signedIn, signingIn, error]).toEqual([false, false, undefined]);
});

/** A stored sign-in whose access token lives so long. */
async function stored(lifeSeconds: number): Promise<Secrets> {
  const secrets = new Secrets();
  const accessToken = await madeJwt({}, lifeSeconds);
  const tokens = { accessToken, refreshToken: "first", accountId: "a" };
  secrets.values.set("chatgpt-oauth", JSON.stringify(tokens));
  return secrets;
}

test("tokens are renewed once for all who wait, shortly before they expire", async () => {
  // With six minutes left the token is used as it is. Two minutes later four are left, which
  // counts as stale.
  const { auth, open, clock, secrets } = await start([], await stored(6 * 60));
  const first = await auth.credentials();
  expect(tokenRequests()).toBe(0);
  clock.pass(2 * 60_000);
  // Both calls find the stale token at the same time and have to share one request.
  const [one, two] = await Promise.all([auth.credentials(), auth.credentials()]);
  expect(two).toEqual(one);
  expect(one.accessToken).not.toBe(first.accessToken);
  expect(tokenRequests()).toBe(1);
  expect(await open().credentials()).toEqual(one);
  // Force renews a token that is fresh, hence the second request.
  await auth.credentials({ force: true });
  expect(tokenRequests()).toBe(2);

  // A token that doesn't tell its end is renewed after most of an hour.
  const opaque = { accessToken: "x", refreshToken: "r", accountId: "a", lastRefresh: clock.now() };
  secrets.values.set("chatgpt-oauth", JSON.stringify(opaque));
  // The first instance keeps its session in memory and wouldn't see the replaced secret; a new one
  // reads it.
  const other = open();
  clock.pass(54 * 60_000);
  expect((await other.credentials()).accessToken).toBe("x");
  // This makes 55 minutes since the last refresh; at 54 the token was still used.
  clock.pass(60_000);
  expect((await other.credentials()).accessToken).not.toBe("x");
});

test("a refused renewal signs out, and any other failure doesn't", async () => {
  const refuse = (use: number, status: number): Rule => ({
    match: { route: "/oauth/token", use },
    reply: [{ fault: "error", status }],
  });
  // A life of one minute is stale from the start, so each call tries a renewal: the first meets
  // 503, the second 401.
  const { auth, secrets } = await start([refuse(1, 503), refuse(2, 401)], await stored(60));
  await expect(auth.credentials()).rejects.toThrow("answered 503");
  // The secret outlives the 503, which leaves the refresh token for another try.
  expect(secrets.values.size).toBe(1);
  await expect(auth.credentials()).rejects.toThrow(ChatGptSignedOut);
  expect(secrets.values.size).toBe(0);
  const error = "Your ChatGPT sign-in has expired or was revoked. Sign in again.";
  expect(await auth.status()).toMatchObject({ signedIn: false, error });
  // The reason for the sign-out stays and is told to later callers too.
  await expect(auth.credentials()).rejects.toThrow(error);
});

test("a renewal that still runs at the sign-out is thrown away", async () => {
  const slowly: Rule = { match: { route: "/oauth/token" }, reply: [{ wait: 100 }] };
  const { auth, secrets } = await start([slowly], await stored(60));
  // The expectation is attached before the sign-out, so the rejection is never without a handler.
  const refused = expect(auth.credentials()).rejects.toThrow(ChatGptSignedOut);
  // Signing out earlier could come before the renewal has begun, and then nothing would be thrown
  // away.
  await vi.waitFor(() => expect(tokenRequests()).toBe(1));
  await auth.signOut();
  await refused;
  expect(secrets.values.size).toBe(0);
  expect(await auth.status()).toMatchObject({ signedIn: false });
});

test("the plan's usage comes with replies too", async () => {
  const { auth, clock } = await start([], await stored(3600));
  // Loads the stored session first, because `observe` drops what it gets while there is none.
  await auth.credentials();
  auth.observe(new Headers({ "x-codex-primary-used-percent": "70.5" }));
  const windows = {
    "x-codex-secondary-used-percent": "9",
    "x-codex-secondary-window-minutes": "60",
  };
  // Replaces the limits as a whole: the primary window seen before is gone afterwards.
  auth.observe(new Headers({ ...windows, "x-codex-secondary-reset-after-seconds": "30" }));
  // "many" is no number, so these headers yield nothing and the limits stay.
  auth.observe(new Headers({ "x-codex-primary-used-percent": "many" }));
  // With the usage request failing, the status can only show what the replies brought.
  server.rules.add([
    { match: { route: "/backend-api/wham/usage" }, reply: [{ fault: "error", status: 500 }] },
  ]);
  const resetsAt = clock.now() + 30_000;
  expect((await auth.status()).limits).toEqual({
    secondary: { usedPercent: 9, windowMinutes: 60, resetsAt },
  });
});
