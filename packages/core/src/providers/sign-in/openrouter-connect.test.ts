/*
 * Plays the whole key exchange against a scripted model server: start gives a page address, the
 * server's redirect brings back a code, and finish trades it for a key that the save stub records.
 * The desktop case goes through a real loopback listener, while the web cases hand the returned
 * parameters to finish themselves. The tests share the server, connect and clock variables, which
 * start fills, so it has to run before agree or any look at the status.
 */
import { ProviderConfig } from "@velmora/protocol/settings";
import type { ModelServer } from "@velmora/testkit/model-server/model-server";
import type { Step } from "@velmora/testkit/model-server/script";
import { afterEach, expect, test } from "vitest";
import { HeldClock } from "../../scripted-clock.ts";
import { trialServer } from "../trial-server.ts";
import { OpenRouterConnect, type Starter } from "./openrouter-connect.ts";

let server: ModelServer;
let connect: OpenRouterConnect;
let clock: HeldClock;
// Ends a flow that a test left open, which also closes its listener.
afterEach(() => connect.cancel());

const draft = ProviderConfig.parse({
  id: "openrouter",
  type: "openai-compatible",
  name: "OpenRouter",
  baseUrl: "https://openrouter.ai/api/v1",
});
const anna: Starter = { userId: "anna", browser: true, origin: "https://velmora.test" };

async function start(surface: "desktop" | "web", reply?: Step[]) {
  const keys = "/api/v1/auth/keys";
  server = await trialServer({ rules: reply ? [{ match: { route: keys }, reply }] : [] });
  const saved: unknown[] = [];
  clock = new HeldClock();
  connect = new OpenRouterConnect({
    fetch: server.fetch,
    surface,
    // The key is split off and only the rest is returned, which is why the status can later equal
    // the draft.
    save: async ({ apiKey, ...config }) => {
      saved.push(apiKey);
      return config;
    },
    clock,
  });
  return saved;
}

/** Agrees on OpenRouter's page, and answers with what it sends back. */
async function agree(page: string): Promise<URLSearchParams> {
  const request = new URL(page);
  // Following the redirect would request the starter's made-up origin; the test only needs the
  // address in the location header.
  const answer = await server.fetch(page, { redirect: "manual" });
  const back = new URL(answer.headers.get("location") ?? "");
  expect(back.href).toContain(request.searchParams.get("callback_url"));
  return back.searchParams;
}

const expired = expect.stringContaining("has expired or was used already");

test("on a desktop, the browser comes back to this computer", async () => {
  // Longer than a closed listener lets its connections live.
  const saved = await start("desktop", [{ wait: 1200 }, { json: { key: "sk-1" } }]);
  // The loopback listener knows no user and passes null to finish, which accepts that only from a
  // starter without a browser.
  const starter = { userId: "anna", browser: false, origin: null };
  const page = await connect.start(draft, starter);
  expect(connect.status()).toEqual({ connecting: true });
  // This fetch follows the redirect to the loopback listener, whose page waits for the key. The
  // exchange takes at least 1200 ms, so a listener closed before it would cut the connection after
  // 1000 ms and no page would arrive.
  expect(await (await server.fetch(page)).text()).toContain("<h1>Signed in</h1>");
  expect(saved).toEqual(["sk-1"]);
  expect(connect.status()).toEqual({ connecting: false, provider: draft });

  const next = new URL(await connect.start(draft, starter));
  // The bare callback address has neither state nor code, which reads as a decline. Coming in over
  // loopback, it ends the flow.
  const declined = await fetch(next.searchParams.get("callback_url") ?? "");
  expect([declined.status, await declined.text()]).toEqual([
    400,
    expect.stringContaining("access was declined"),
  ]);
  expect(connect.status()).toEqual({
    connecting: false,
    error: "OpenRouter didn’t connect: access was declined.",
  });
});

test("on a server, only the one who started it can finish, and only once", async () => {
  const saved = await start("web");
  await expect(connect.start(draft, { ...anna, origin: null })).rejects.toThrow(
    "This server doesn’t know the address to come back to.",
  );
  await expect(connect.start(draft, { ...anna, origin: "http://velmora.test" })).rejects.toThrow(
    "only comes back to an address with https",
  );
  expect(connect.status().connecting).toBe(false);
  const params = await agree(await connect.start(draft, anna));
  const foreign = new URLSearchParams({ code: "1", state: "a connector's" });
  const nothing = new URLSearchParams();
  // Empty parameters are owned as a possible decline, but a state from elsewhere is not.
  expect([params, nothing, foreign].map((back) => connect.owns(back))).toEqual([true, true, false]);

  // None of these may use up the flow: a decline that didn't come over loopback is answered
  // without ending it, and the user is checked before the flow is aborted.
  const refusals = [
    [nothing, "anna", expect.stringContaining("access was declined")],
    [foreign, "anna", expired],
    [params, "ben", expect.stringContaining("signed in to Velmora as yourself")],
    [params, null, expect.stringContaining("signed in to Velmora as yourself")],
  ] as const;
  for (const [back, userId, refusal] of refusals) {
    expect(await connect.finish(back, userId, false)).toEqual(refusal);
    expect(connect.status()).toEqual({ connecting: true });
  }
  // Both calls begin before either is awaited. The first aborts the flow before its own first
  // await, so the second finds none open and nothing is saved twice.
  const outcomes = [connect.finish(params, "anna", false), connect.finish(params, "anna", false)];
  expect(await Promise.all(outcomes)).toEqual([null, expired]);
  expect(saved).toHaveLength(1);
});

// The last case has a body that isn't JSON, so the message can name only the status.
test.each<[Step[], string]>([
  [[{ json: {} }], "OpenRouter answered without a key."],
  [
    [{ fault: "error", status: 400, message: "Bad code" }],
    "OpenRouter refused the connection (400: Bad code).",
  ],
  [[{ fault: "error", status: 500, body: "<html>" }], "OpenRouter refused the connection (500)."],
])("tells why there is no key", async (reply, error) => {
  await start("web", reply);
  const params = await agree(await connect.start(draft, anna));
  expect(await connect.finish(params, "anna", false)).toBe(error);
  expect(connect.status()).toEqual({ connecting: false, error });
});

test("nobody comes back in time", async () => {
  await start("web");
  const params = await agree(await connect.start(draft, anna));
  clock.pass(10 * 60_000);
  // The flow ends in a promise callback after the sleep, so the error may not be there yet right
  // after the clock moves.
  await expect.poll(() => connect.status().error).toBe("Connecting timed out. Start it again.");
  expect(await connect.finish(params, "anna", false)).toEqual(expired);
});
