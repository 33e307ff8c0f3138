/*
 * Plays three sign-ins from start to end against a scripted server: OpenAI by browser and by
 * device, OpenRouter by browser, GitHub by device. `agree` stands for the browser and brings back
 * the code, `post` and `token` trade it in. Every test gets a server of its own, so codes, tokens
 * and added rules don't carry over.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { challengeOf } from "./authorization-codes.ts";
import { asObject } from "./json.ts";
import { type ModelServer, startModelServer } from "./model-server.ts";

let server: ModelServer;
beforeEach(async () => {
  server = await startModelServer();
});
afterEach(() => server.close());

const verifier = "a-long-random-text";
/**
 * Only the hash travels with the browser; the verifier itself follows when the code is redeemed,
 * which ties both requests to one client.
 */
const pkce = { code_challenge: challengeOf(verifier), code_challenge_method: "S256", state: "s1" };

/** What the person's browser is sent back with. */
async function agree(page: string, query: Record<string, string>): Promise<URLSearchParams> {
  const url = `${page}?${new URLSearchParams({ ...pkce, ...query })}`;
  // The code sits in the address of the redirect, so it is read from the header; following it
  // would call a callback where no app listens.
  const response = await server.fetch(url, { redirect: "manual" });
  const back = new URL(response.headers.get("location") ?? "", url);
  // OpenRouter's page gives no state back, and a missing parameter reads as null.
  expect(back.searchParams.get("state")).toBe(page.includes("openrouter") ? null : "s1");
  return back.searchParams;
}

async function post(url: string, fields: Record<string, unknown>, form = false) {
  const response = await server.fetch(url, {
    method: "POST",
    headers: {
      accept: "application/json",
      "content-type": form ? "application/x-www-form-urlencoded" : "application/json",
    },
    body: form
      ? new URLSearchParams(fields as Record<string, string>).toString()
      : JSON.stringify(fields),
  });
  return { status: response.status, body: asObject(await response.json()) };
}

const token = (fields: Record<string, unknown>) =>
  post("https://auth.openai.com/oauth/token", { client_id: "app", ...fields }, true);

test("OpenAI gives tokens for a browser's code, a device's code and a refresh token, each once", async () => {
  const redirect_uri = "http://localhost:1455/auth/callback";
  const back = await agree("https://auth.openai.com/oauth/authorize", {
    ...{ redirect_uri, client_id: "app", response_type: "code" },
  });
  const grant = { grant_type: "authorization_code", redirect_uri, code: back.get("code") };
  const first = await token({ ...grant, code_verifier: verifier });
  expect(first).toMatchObject({ status: 200, body: { id_token: expect.stringMatching(/\..+\./) } });
  // The fields are the same as before, so the refusal comes from the code being spent.
  expect(await token({ ...grant, code_verifier: verifier })).toMatchObject({ status: 400 });

  const refresh = { grant_type: "refresh_token", refresh_token: first.body.refresh_token };
  expect((await token(refresh)).status).toBe(200);
  expect((await token(refresh)).status).toBe(400);

  const device = "https://auth.openai.com/api/accounts/deviceauth";
  const { user_code, device_auth_id } = (await post(`${device}/usercode`, { client_id: "app" }))
    .body;
  // A wrong user code is refused with 403 but leaves the device's request standing: the next call
  // succeeds with the same id.
  expect((await post(`${device}/token`, { user_code: "X", device_auth_id })).status).toBe(403);
  const { body } = await post(`${device}/token`, { user_code, device_auth_id });
  const { authorization_code: code, code_verifier } = body;
  // The device's answer brings its own verifier, so that one is sent instead of the constant
  // above, and its code replaces the spent one from `grant`.
  expect((await token({ ...grant, code, code_verifier })).status).toBe(200);
});

test("OpenRouter mints a key for the code of the right verifier", async () => {
  const callback_url = "http://127.0.0.1:1/oauth/callback";
  // Fetches a new code on each call, so the failed attempt can't spoil the one after it.
  const mint = async (code_verifier: string) => {
    const back = await agree("https://openrouter.ai/auth", { callback_url });
    const fields = { code: back.get("code"), code_verifier, code_challenge_method: "S256" };
    return post("https://openrouter.ai/api/v1/auth/keys", fields);
  };
  expect(await mint("another")).toMatchObject({ status: 400 });
  expect(await mint(verifier)).toMatchObject({ status: 200, body: { key: expect.any(String) } });
});

test("GitHub signs a device in and gives a token for Copilot", async () => {
  // Answers only the first poll. On the second the rule's count is 2, it no longer fits `use: 1`,
  // and the service's usual answer comes through. The route must be named because a rule without
  // one only fits requests for a model.
  server.rules.add([
    {
      match: { route: "/login/oauth/access_token", use: 1 },
      reply: [{ json: { error: "authorization_pending" } }],
    },
  ]);
  const { device_code } = (await post("https://github.com/login/device/code", {})).body;
  const grant_type = "urn:ietf:params:oauth:grant-type:device_code";
  const poll = () =>
    post("https://github.com/login/oauth/access_token", { device_code, grant_type });
  expect((await poll()).body).toEqual({ error: "authorization_pending" });
  const { access_token } = (await poll()).body;
  const response = await server.fetch("https://api.github.com/copilot_internal/v2/token", {
    headers: { authorization: `token ${access_token}` },
  });
  expect(await response.json()).toMatchObject({ endpoints: { api: expect.any(String) } });
});
