/** The requests to OpenAI's sign-in service, as its command-line tool makes them. */
import { SERVICES, SIGN_IN_CLIENTS } from "@velmora/protocol/build";
import { rec, str } from "../../loose-values.ts";
import { unlessAborted } from "../../unless-aborted.ts";

type Fetch = typeof fetch;

const ISSUER = SERVICES.openAi.signIn;
const CLIENT_ID = SIGN_IN_CLIENTS.codex;
const REQUEST_MS = 30_000;

export class SignInRefused extends Error {
  override readonly name = "SignInRefused";
  readonly status: number;

  constructor(status: number) {
    super(`ChatGPT's sign-in answered ${status}.`);
    this.status = status;
  }
}

export function authorizeUrl(redirectUri: string, challenge: string, state: string): string {
  const query = new URLSearchParams({
    response_type: "code",
    client_id: CLIENT_ID,
    redirect_uri: redirectUri,
    scope: "openid profile email offline_access",
    code_challenge: challenge,
    code_challenge_method: "S256",
    id_token_add_organizations: "true",
    codex_cli_simplified_flow: "true",
    state,
    originator: "velmora",
  });
  return `${ISSUER}/oauth/authorize?${query}`;
}

/** A code that the person's agreement gave, and what proves that we may redeem it. */
export interface Grant {
  readonly code: string;
  readonly verifier: string;
  readonly redirectUri: string;
}

export const exchangeCode = (
  fetch: Fetch,
  { code, verifier, redirectUri }: Grant,
  signal?: AbortSignal,
) =>
  requestTokens(
    fetch,
    {
      grant_type: "authorization_code",
      code,
      redirect_uri: redirectUri,
      client_id: CLIENT_ID,
      code_verifier: verifier,
    },
    signal,
  );

export const renewTokens = (fetch: Fetch, refreshToken: string) =>
  requestTokens(fetch, {
    grant_type: "refresh_token",
    refresh_token: refreshToken,
    client_id: CLIENT_ID,
  });

export interface DeviceCode {
  readonly url: string;
  readonly userCode: string;
}

export interface DeviceRequest extends DeviceCode {
  readonly id: string;
  readonly intervalMs: number;
}

const LONGEST_INTERVAL_S = 15 * 60;

export async function requestDeviceCode(fetch: Fetch, signal: AbortSignal): Promise<DeviceRequest> {
  const { answer, status } = await postDevice(fetch, "usercode", { client_id: CLIENT_ID }, signal);
  if (!answer) throw new Error(`ChatGPT device sign-in answered ${status}.`);
  const id = notBlank(answer.device_auth_id);
  const userCode = notBlank(answer.user_code ?? answer.usercode);
  const { interval = "0" } = answer;
  if (typeof interval !== "string" || !/^\s*\d+\s*$/.test(interval)) throw invalidAnswer();
  const seconds = Math.min(Math.max(Number(interval), 1), LONGEST_INTERVAL_S);
  return { id, userCode, url: `${ISSUER}/codex/device`, intervalMs: seconds * 1000 };
}

/** Null while the person hasn't entered the code yet. */
export async function askForGrant(
  fetch: Fetch,
  { id, userCode }: DeviceRequest,
  signal: AbortSignal,
): Promise<Grant | null> {
  const body = { device_auth_id: id, user_code: userCode };
  const { answer, status } = await postDevice(fetch, "token", body, signal);
  if (!answer) {
    if (status === 403 || status === 404) return null;
    throw new Error(`ChatGPT device sign-in answered ${status}.`);
  }
  notBlank(answer.code_challenge);
  return {
    code: notBlank(answer.authorization_code),
    verifier: notBlank(answer.code_verifier),
    redirectUri: `${ISSUER}/deviceauth/callback`,
  };
}

async function requestTokens(
  fetch: Fetch,
  form: Readonly<Record<string, string>>,
  signal?: AbortSignal,
): Promise<Record<string, unknown>> {
  return inTime(signal, async (bound) => {
    const response = await fetch(`${ISSUER}/oauth/token`, {
      method: "POST",
      headers: {
        "content-type": "application/x-www-form-urlencoded",
        accept: "application/json",
      },
      body: new URLSearchParams(form).toString(),
      signal: bound,
    });
    if (!response.ok) throw new SignInRefused(response.status);
    return rec(await response.json());
  });
}

/** Without an answer when the status is a failed one. */
function postDevice(fetch: Fetch, path: string, body: object, signal: AbortSignal) {
  return inTime(signal, async (bound) => {
    const response = await fetch(`${ISSUER}/api/accounts/deviceauth/${path}`, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify(body),
      signal: bound,
    });
    const { ok, status } = response;
    if (!ok) await response.body?.cancel();
    return { status, answer: ok ? rec(await response.json()) : undefined };
  });
}

/** Ends the wait in time also where the connection ignores its signal. */
function inTime<Result>(
  signal: AbortSignal | undefined,
  task: (bound: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const limit = AbortSignal.timeout(REQUEST_MS);
  const bound = signal ? AbortSignal.any([signal, limit]) : limit;
  return unlessAborted(task(bound), bound);
}

function notBlank(value: unknown): string {
  const text = str(value) ?? "";
  if (!text.trim()) throw invalidAnswer();
  return text;
}

const invalidAnswer = () => new Error("Invalid device response.");
