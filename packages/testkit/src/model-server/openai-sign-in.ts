/*
 * Plays the account sign-in in two ways, by browser redirect and by device code. Both lead to an
 * authorization code from the same AuthorizationCodes, and the token route turns that code, or a
 * refresh token, into a new set of tokens. Pending devices, codes and spent refresh tokens live in
 * the closure of one service, so a second service starts with none of them.
 */
import { randomBytes, randomUUID } from "node:crypto";
import { AuthorizationCodes, challengeOf } from "./authorization-codes.ts";
import type { Exchange } from "./exchange.ts";
import { asText, type JsonObject } from "./json.ts";
import { madeJwt } from "./made-jwt.ts";
import type { Service } from "./service.ts";

/** OpenAI's sign-in service, with a person who agrees to everything and enters each device code at once. */
export function openaiSignIn(): Service {
  const codes = new AuthorizationCodes();
  const devices = new Map<string, string>();
  const spent = new Set<string>();
  return {
    errorBody: ({ type, message }) => ({ error: { code: type, message } }),
    routes: {
      "GET /oauth/authorize": (exchange) => {
        const callback = exchange.log.query.get("redirect_uri") ?? "";
        // Any port passes, but host and path must match whole: port 8080 is fine with
        // /auth/callback and refused with /callback. A missing redirect_uri becomes empty text and
        // fails here too.
        const known = /^http:\/\/localhost:\d+\/auth\/callback$/.test(callback);
        const { query } = exchange.log;
        if (!known || query.get("response_type") !== "code" || !query.get("client_id"))
          exchange.send(400, "unknown redirect_uri, response_type or client_id");
        else codes.agree(exchange, callback);
      },
      "POST /oauth/token": async (exchange) => {
        const { client_id: client, grant_type: grant, refresh_token: token } = exchange.body;
        // Asking spends the token, so isFresh may run only once per request; the grant test before
        // it keeps other grants from spending anything.
        const refreshed = grant === "refresh_token" && isFresh(asText(token), spent);
        const exchanged = grant === "authorization_code" && redeem(exchange.body, codes);
        if (client && (refreshed || exchanged)) exchange.json(await tokens());
        else exchange.json({ error: "invalid_grant", error_description: "Not valid" }, 400);
      },
      "POST /api/accounts/deviceauth/usercode": (exchange) => {
        const id = `device-${randomUUID()}`;
        const userCode = randomBytes(4).toString("hex").toUpperCase();
        devices.set(id, userCode);
        exchange.json({ device_auth_id: id, user_code: userCode, interval: "1" });
      },
      "POST /api/accounts/deviceauth/token": (exchange) => enterCode(exchange, devices, codes),
    },
  };
}

function redeem(body: JsonObject, codes: AuthorizationCodes): boolean {
  return body.redirect_uri !== undefined && codes.redeem(body.code, body.code_verifier);
}

/** A refresh token counts once: whoever renews gets the next one with it. */
function isFresh(token: string, spent: Set<string>): boolean {
  const fresh = token !== "" && !spent.has(token);
  spent.add(token);
  return fresh;
}

function enterCode(
  exchange: Exchange,
  devices: Map<string, string>,
  codes: AuthorizationCodes,
): void {
  const id = asText(exchange.body.device_auth_id);
  // The delete makes each device code work once. It returns false for an id that isn't in the map,
  // so a body with neither id nor code fails even though undefined equals undefined.
  const known = devices.get(id) === exchange.body.user_code && devices.delete(id);
  if (!known) {
    exchange.json({ error: { code: "deviceauth_authorization_unknown" } }, 403);
    return;
  }
  // The device sent no challenge of its own, so the service makes the verifier and hands it over
  // with the code; the token route needs both.
  const verifier = randomBytes(32).toString("base64url");
  const challenge = challengeOf(verifier);
  exchange.json({
    authorization_code: codes.issue(challenge),
    code_verifier: verifier,
    code_challenge: challenge,
  });
}

async function tokens(): Promise<JsonObject> {
  const account = { chatgpt_account_id: "account-scripted", chatgpt_plan_type: "plus" };
  const claims = { email: "person@example.com", "https://api.openai.com/auth": account };
  return {
    access_token: await madeJwt({ ...claims, jti: randomUUID() }),
    id_token: await madeJwt(claims),
    refresh_token: `refresh-${randomUUID()}`,
    token_type: "Bearer",
    expires_in: 3600,
  };
}
