/*
 * Runs `CopilotAuth` against a scripted server, with a map as its secret store and a clock that
 * the tests control. A test calls `start` with rules that replace the server's usual answers,
 * drives the sign-in or the token exchange, and then checks status, secrets and the server's log.
 * Sign-ins poll in the background, so their outcome is awaited with `vi.waitFor`.
 */
import type { ModelServer } from "@velmora/testkit/model-server/model-server";
import type { Rule, Step } from "@velmora/testkit/model-server/script";
import { expect, test, vi } from "vitest";
import { ScriptedClock } from "../../scripted-clock.ts";
import type { NewSecret } from "../../secrets/secret-store.ts";
import { trialServer } from "../trial-server.ts";
import { CopilotAuth } from "./copilot-auth.ts";

/**
 * Replaced by `start`, so `exchanges` counts only what the current test's server has seen.
 */
let server: ModelServer;

const TOKEN = "/copilot_internal/v2/token";
const ACCESS = "/login/oauth/access_token";

async function start(rules: Rule[] = [], stored?: string) {
  server = await trialServer({ rules });
  // Without `stored` the map is empty, which is the signed-out state.
  const secrets = new Map(stored ? [["copilot-oauth", stored]] : []);
  const clock = new ScriptedClock();
  // A second call gives a fresh instance over the same secrets, as after a restart of the backend.
  const open = () =>
    new CopilotAuth({
      fetch: server.fetch,
      secrets: {
        get: async (id) => secrets.get(id),
        delete: (id) => void secrets.delete(id),
        set: async ({ id = "", value }: NewSecret) => {
          secrets.set(id, value);
          return id;
        },
      },
      clock,
    });
  return { auth: open(), open, secrets, clock };
}

const says = (answer: object): Step[] => [{ json: answer }];
/**
 * Counts requests and not answers: a test can see 1 here while the reply is still held back.
 */
const exchanges = () => server.log.filter(({ path }) => path === TOKEN).length;
const signedOut = "Sign in with GitHub in Settings › Admin › Providers.";

test("signs in once the code was entered, at GitHub's pace, and stays so", async () => {
  // The fifth request matches none of these rules and gets the server's usual answer, which grants
  // the token.
  const { auth, open, clock, secrets } = await start([
    { match: { route: ACCESS, use: 1 }, reply: says({ error: "authorization_pending" }) },
    { match: { route: ACCESS, use: 2 }, reply: says({ error: "slow_down" }) },
    { match: { route: ACCESS, use: 3 }, reply: [{ fault: "error", status: 502 }] },
    { match: { route: ACCESS, use: 4 }, reply: says({ error: "slow_down", interval: 30 }) },
  ]);
  await expect(auth.credentials()).rejects.toThrow(signedOut);
  const code = await auth.signIn();
  expect(code).toMatchObject({ userCode: "ABCD-1234" });
  expect(await auth.status()).toEqual({ signedIn: false, signingIn: true, ...code });
  const signedIn = { signedIn: true, signingIn: false, login: "scripted" };
  await vi.waitFor(async () => expect(await auth.status()).toEqual(signedIn), { timeout: 10_000 });
  // "Pending" keeps the 5 s, "slow_down" adds 5 s to make 10 s, the 502 changes nothing, and the
  // last answer asks for 30 s, which is more than 10 + 5.
  expect(clock.waits).toEqual([5_000, 5_000, 10_000, 10_000, 30_000]);
  expect((await auth.credentials()).baseUrl).toBe("https://api.individual.githubcopilot.com");
  // Only the stored account can tell the new instance who is signed in.
  expect(await open().status()).toMatchObject({ signedIn: true, login: "scripted" });

  await auth.signOut();
  expect(secrets.size).toBe(0);
  await expect(auth.credentials()).rejects.toThrow(signedOut);
});

test.each<[string, string, Step[], string]>([
  ["no subscription", TOKEN, [{ fault: "error", status: 404 }], "no active Copilot subscription"],
  ["a refusal", ACCESS, says({ error: "access_denied" }), "declined on GitHub"],
  ["no entry", ACCESS, says({ error: "authorization_pending" }), "The code expired"],
  ["anything else", ACCESS, says({ error: "odd" }), "GitHub did not sign you in (odd)."],
])("ends a sign-in with %s", async (_, route, reply, error) => {
  // The first case fails after GitHub has granted a token, the others while polling. None may
  // leave a secret behind.
  const { auth, secrets } = await start([{ match: { route }, reply }]);
  await auth.signIn();
  const ended = { signedIn: false, signingIn: false, error: expect.stringContaining(error) };
  await vi.waitFor(async () => expect(await auth.status()).toEqual(ended), { timeout: 10_000 });
  expect(secrets.size).toBe(0);
});

test("an earlier sign-in changes nothing of the next", async () => {
  const { auth } = await start([
    { match: { route: ACCESS, use: 1 }, reply: [{ wait: 100 }, ...says({ access_token: "old" })] },
    { match: { route: ACCESS }, reply: says({ error: "authorization_pending" }) },
  ]);
  await auth.signIn();
  // The cancel has to come while the answer is under way, so the test waits for the request to
  // arrive.
  await vi.waitFor(() => expect(server.log.at(-1)?.path).toBe(ACCESS));
  auth.cancel();
  expect(await auth.status()).toEqual({ signedIn: false, signingIn: false });
  // Real time, longer than the 100 ms for which the reply is held. An accepted old token would
  // have caused an exchange by then.
  await new Promise((resolve) => setTimeout(resolve, 150));
  expect(exchanges()).toBe(0);
});

const stored = JSON.stringify({ githubToken: "ghu_1" });

test("exchanges a token once for all who wait, and again when it is due", async () => {
  const { auth, clock } = await start(
    [
      {
        match: { route: TOKEN },
        // A function, so that the expiry is reckoned from the clock at the time of the exchange.
        reply: () =>
          says({
            token: "t",
            expires_at: clock.now() / 1000 + 1800,
            refresh_in: 10,
            endpoints: { api: "https://api.business.githubcopilot.com/" },
          }),
      },
    ],
    stored,
  );
  // Neither call finds a session, and the second joins the exchange that the first began.
  await Promise.all([auth.credentials(), auth.credentials()]);
  // At 59 s the session still holds, although `refresh_in` says 10 s; one second later it is due.
  // With the forced call that makes 1 + 1 + 1 = 3 exchanges.
  clock.pass(59_000);
  const { baseUrl } = await auth.credentials();
  expect(baseUrl).toBe("https://api.business.githubcopilot.com");
  expect(exchanges()).toBe(1);
  clock.pass(1_000);
  await auth.credentials();
  await auth.credentials({ force: true });
  expect(exchanges()).toBe(3);
});

test("a revoked sign-in is forgotten, one without a subscription kept", async () => {
  const { auth, secrets } = await start(
    [
      { match: { route: TOKEN, use: 1 }, reply: [{ fault: "error", status: 500 }] },
      { match: { route: TOKEN, use: 2 }, reply: [{ fault: "error", status: 403 }] },
      { match: { route: TOKEN, use: 3 }, reply: [{ fault: "error", status: 401 }] },
    ],
    stored,
  );
  await expect(auth.credentials()).rejects.toThrow("token service answered 500");
  // A server error says nothing about the sign-in, so no error shows in the status.
  expect(await auth.status()).toEqual({ signedIn: true, signingIn: false });
  await expect(auth.credentials()).rejects.toThrow("no active Copilot subscription");
  expect(await auth.status()).toMatchObject({ signedIn: true, error: expect.any(String) });
  await expect(auth.credentials()).rejects.toThrow("has expired or was revoked");
  expect(secrets.size).toBe(0);
  // No request is made here: the account is gone, and the kept message explains why.
  await expect(auth.credentials()).rejects.toThrow("has expired or was revoked");
});

test("a token that comes after the sign-out is thrown away", async () => {
  const { auth } = await start(
    [
      {
        match: { route: TOKEN },
        reply: [{ wait: 50 }, ...says({ token: "t", expires_at: 2_000_000_000 })],
      },
    ],
    stored,
  );
  // The expectation is attached before the sign-out, so that the rejection has a handler when it
  // comes.
  const renewal = expect(auth.credentials()).rejects.toThrow(signedOut);
  await vi.waitFor(() => expect(exchanges()).toBe(1));
  await auth.signOut();
  await renewal;
  expect(await auth.status()).toEqual({ signedIn: false, signingIn: false });
});
