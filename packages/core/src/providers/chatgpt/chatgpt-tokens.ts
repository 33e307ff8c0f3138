import { randomUUID } from "node:crypto";
import { z } from "zod";
import { num, parseJson, rec, str } from "../../loose-values.ts";

/** A sign-in as it is stored. */
export const ChatGptTokens = z.object({
  accessToken: z.string().min(1),
  idToken: z.string().catch(""),
  refreshToken: z.string().min(1),
  accountId: z.string().min(1),
  /** When the tokens were last given or renewed. */
  lastRefresh: z.number().catch(0),
  /** Tells the service that it is still the same installation, whoever signs in. */
  installationId: z
    .string()
    .min(1)
    .catch(() => randomUUID()),
});
export type ChatGptTokens = z.infer<typeof ChatGptTokens>;

const RENEW_MARGIN_MS = 5 * 60_000;
/** For tokens that don't say when they expire. */
const RENEW_AFTER_MS = 55 * 60_000;

export function isStale({ accessToken, lastRefresh }: ChatGptTokens, now: number): boolean {
  const expiry = num(claimsOf(accessToken).exp);
  return expiry === undefined
    ? now - lastRefresh >= RENEW_AFTER_MS
    : expiry * 1000 - now < RENEW_MARGIN_MS;
}

export function newTokens(
  answer: Readonly<Record<string, unknown>>,
  installationId: string,
  now: number,
): ChatGptTokens {
  const accessToken = str(answer.access_token);
  const refreshToken = str(answer.refresh_token);
  const idToken = str(answer.id_token);
  if (!accessToken || !refreshToken || !idToken) {
    throw new Error("ChatGPT sign-in returned no tokens.");
  }
  const { accountId } = holderOf(idToken);
  if (!accountId) throw new Error("This ChatGPT account has no plan to sign in with.");
  return { accessToken, idToken, refreshToken, accountId, lastRefresh: now, installationId };
}

export function renewedTokens(
  old: ChatGptTokens,
  answer: Readonly<Record<string, unknown>>,
  now: number,
): ChatGptTokens {
  const accessToken = str(answer.access_token);
  if (!accessToken) throw new Error("ChatGPT sign-in returned no access token.");
  const idToken = str(answer.id_token) || old.idToken;
  return {
    ...old,
    accessToken,
    idToken,
    refreshToken: str(answer.refresh_token) || old.refreshToken,
    accountId: holderOf(idToken).accountId || old.accountId,
    lastRefresh: now,
  };
}

/** Whom an ID token names. */
export function holderOf(idToken: string) {
  const claims = claimsOf(idToken);
  const account = rec(claims["https://api.openai.com/auth"]);
  return {
    email: str(claims.email),
    accountId: str(account.chatgpt_account_id),
    plan: str(account.chatgpt_plan_type),
  };
}

function claimsOf(token: string): Record<string, unknown> {
  const [, claims = ""] = token.split(".");
  return rec(parseJson(Buffer.from(claims, "base64url").toString()));
}
