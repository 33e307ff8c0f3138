/** The requests to GitHub with which a person signs in to Copilot. */
import { SERVICES, SIGN_IN_CLIENTS } from "@velmora/protocol/build";
import { z } from "zod";
import { withoutTrailingSlashes } from "../http/api-url.ts";

type Fetch = typeof fetch;

const { site: SITE, api: API } = SERVICES.gitHub;
const CLIENT_ID = SIGN_IN_CLIENTS.copilot;
const REQUEST_MS = 30_000;
const LOGIN_REQUEST_MS = 10_000;
/**
 * Taken off expires_at only; a refresh_in from GitHub is used without this margin.
 */
const RENEW_MARGIN_MS = 5 * 60_000;
const SHORTEST_LIFE_MS = 60_000;

export const COPILOT_BASE_URL = SERVICES.copilot.api;

/** Copilot only answers editors that it knows. */
export const EDITOR_HEADERS = {
  "editor-version": "vscode/1.95.0",
  "editor-plugin-version": "copilot-chat/0.22.0",
  "user-agent": "GitHubCopilotChat/0.22.0",
} as const;

const OWN_AGENT = { "user-agent": "Velmora" };
const JSON_HEADERS = {
  ...OWN_AGENT,
  accept: "application/json",
  "content-type": "application/json",
};

/**
 * An address without https fails its schema, so the whole answer then counts as missing, not just
 * that field.
 */
const HttpsUrl = z.url({ protocol: /^https$/ });
/**
 * Zero or a negative number is refused too, and the answer around it with it.
 */
const Seconds = z.number().positive();

const DeviceCode = z.object({
  device_code: z.string().min(1),
  user_code: z.string().min(1),
  verification_uri: HttpsUrl,
  expires_in: Seconds,
  interval: Seconds.optional(),
});
export type DeviceCode = z.infer<typeof DeviceCode>;

/**
 * Every field is optional, so an object with neither a token nor an error still parses. Whoever
 * asked must check which of them is there.
 */
const AccessAnswer = z.object({
  access_token: z.string().min(1).optional(),
  error: z.string().optional(),
  error_description: z.string().optional(),
  interval: Seconds.optional(),
});
export type AccessAnswer = z.infer<typeof AccessAnswer>;

const CopilotToken = z.object({
  token: z.string().min(1),
  expires_at: z.number(),
  refresh_in: Seconds.optional(),
  endpoints: z.object({ api: HttpsUrl.optional() }).optional(),
});

const Account = z.object({ login: z.string().min(1) });

/** The short-lived access to Copilot that a GitHub sign-in gives. */
export interface CopilotSession {
  readonly token: string;
  readonly baseUrl: string;
  /**
   * In milliseconds, on the clock that was passed to requestSession as now.
   */
  readonly renewAt: number;
}

/** GitHub gives the account no Copilot token. */
export class CopilotRefused extends Error {
  override readonly name = "CopilotRefused";
  readonly status: number;

  constructor(status: number) {
    super(refusalOf(status));
    this.status = status;
  }
}

/**
 * Unlike requestAccess, this throws for every failure: a lost connection or timeout passes through
 * from post, a failed status names its number, and an answer that doesn't fit DeviceCode counts as
 * no code.
 */
export async function requestDeviceCode(fetch: Fetch): Promise<DeviceCode> {
  const body = { client_id: CLIENT_ID, scope: "read:user" };
  const response = await post(fetch, "/login/device/code", body);
  if (!response.ok) throw new Error(`GitHub's sign-in answered ${response.status}.`);
  const code = await read(response, DeviceCode);
  if (!code) throw new Error("GitHub returned no sign-in code.");
  return code;
}

/** Undefined when GitHub has nothing to say now, for whatever reason. */
export async function requestAccess(
  fetch: Fetch,
  deviceCode: string,
): Promise<AccessAnswer | undefined> {
  try {
    const response = await post(fetch, "/login/oauth/access_token", {
      client_id: CLIENT_ID,
      device_code: deviceCode,
      grant_type: "urn:ietf:params:oauth:grant-type:device_code",
    });
    // A refusal below 500 may carry an OAuth error in its JSON, so its body is read as well. From
    // 500 on, the answer says nothing about the sign-in.
    return response.status < 500 ? await read(response, AccessAnswer) : undefined;
  } catch {
    return undefined;
  }
}

/** The account's name, for people to recognise it by. */
export async function requestLogin(fetch: Fetch, githubToken: string): Promise<string | undefined> {
  try {
    const response = await fetch(`${API}/user`, {
      headers: {
        ...OWN_AGENT,
        authorization: `token ${githubToken}`,
        accept: "application/vnd.github+json",
      },
      signal: AbortSignal.timeout(LOGIN_REQUEST_MS),
    });
    return response.ok ? (await read(response, Account))?.login : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Trades the GitHub token for a Copilot one. A refused status throws CopilotRefused with that
 * status, a malformed answer throws a plain Error, and a failed connection or timeout passes
 * through, so a caller can tell a refusal from a passing fault.
 */
export async function requestSession(
  fetch: Fetch,
  githubToken: string,
  now: () => number,
): Promise<CopilotSession> {
  const response = await fetch(`${API}/copilot_internal/v2/token`, {
    headers: {
      authorization: `token ${githubToken}`,
      accept: "application/json",
      ...EDITOR_HEADERS,
    },
    signal: AbortSignal.timeout(REQUEST_MS),
  });
  if (!response.ok) {
    // Nobody reads the body of a refusal; cancelling it lets go of the connection.
    await response.body?.cancel();
    throw new CopilotRefused(response.status);
  }
  const answer = await read(response, CopilotToken);
  if (!answer) throw new Error("GitHub returned no Copilot token.");
  const { token, expires_at, refresh_in, endpoints } = answer;
  // refresh_in counts from now, so it doesn't depend on the two clocks agreeing: 1500 gives now
  // plus 1,500,000 ms. Without it, expires_at, in seconds since the epoch, loses five minutes:
  // 2,000 becomes 2,000,000 - 300,000 = 1,700,000 ms.
  const renewAt = refresh_in ? now() + refresh_in * 1000 : expires_at * 1000 - RENEW_MARGIN_MS;
  // The floor keeps a token that is already due from being renewed over and over. With now at
  // 1,700,000 and a computed renewal at 1,600,000, renewAt becomes 1,760,000.
  return {
    token,
    baseUrl: withoutTrailingSlashes(endpoints?.api ?? COPILOT_BASE_URL),
    renewAt: Math.max(renewAt, now() + SHORTEST_LIFE_MS),
  };
}

/**
 * The time limit also covers the arrival of the body. When it strikes there, response.json()
 * rejects and read returns undefined.
 */
const post = (fetch: Fetch, path: string, body: object) =>
  fetch(SITE + path, {
    method: "POST",
    headers: JSON_HEADERS,
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(REQUEST_MS),
  });

/**
 * Never tells why an answer is unusable: a body that isn't JSON becomes undefined, which the
 * object schemas here refuse just like a wrong shape, and a failed safeParse has no data.
 */
async function read<Answer>(
  response: Response,
  schema: z.ZodType<Answer>,
): Promise<Answer | undefined> {
  return schema.safeParse(await response.json().catch(() => undefined)).data;
}

function refusalOf(status: number): string {
  if (status === 401) return "Your GitHub sign-in has expired or was revoked. Sign in again.";
  if (status === 403 || status === 404) {
    return "This GitHub account has no active Copilot subscription.";
  }
  return `GitHub's Copilot token service answered ${status}.`;
}
