import { rec, str } from "@velmora/core/loose-values";
import { APP } from "@velmora/protocol/app";

export interface ServerLogin {
  readonly serverUrl: string;
  readonly token: string;
}

/** A cookie as the browser takes it. */
export interface Cookie {
  readonly name: string;
  readonly value: string;
  readonly url: string;
  readonly path: string;
  readonly httpOnly: boolean;
  readonly secure: boolean;
  readonly sameSite: "Strict" | "Lax";
}

export type LinkingStart =
  | { readonly url: string; readonly cookies: readonly Cookie[] }
  | { readonly code?: string; readonly message?: string };

/** Asks the server to begin linking a provider to the account. Its cookies are part of that sign-in. */
export async function startLinking(
  { serverUrl, token }: ServerLogin,
  providerId: string,
  send: typeof fetch,
): Promise<LinkingStart> {
  const session = cookie(serverUrl, APP.cookie, token);
  const address = `${serverUrl}/api/auth/oidc/${encodeURIComponent(providerId)}/start`;
  const answer = await send(address, {
    method: "POST",
    headers: { "content-type": "application/json", cookie: `${session.name}=${session.value}` },
    body: JSON.stringify({ link: true }),
  }).catch(() => null);
  const body = rec(await answer?.json().catch(() => null));
  const url = str(body.url);
  if (answer?.ok && url) {
    const given = answer.headers.getSetCookie().flatMap((line) => parsed(serverUrl, line));
    return { url, cookies: [session, ...given] };
  }
  const [code, message] = [str(body.code), str(body.message)];
  return { ...(code && { code }), ...(message && { message }) };
}

const cookie = (url: string, name: string, value: string, path = "/"): Cookie => ({
  name,
  value,
  url,
  path,
  httpOnly: true,
  secure: url.startsWith("https:"),
  sameSite: "Lax",
});

/** The browser is gone after the sign-in, so it needn't know how long a cookie lasts. */
function parsed(serverUrl: string, line: string): Cookie[] {
  const [pair = "", ...attributes] = line.split(";").map((part) => part.trim());
  const at = pair.indexOf("=");
  const path = attributes.find((attribute) => /^path=/i.test(attribute))?.slice(5);
  return at < 1 ? [] : [cookie(serverUrl, pair.slice(0, at), pair.slice(at + 1), path)];
}
