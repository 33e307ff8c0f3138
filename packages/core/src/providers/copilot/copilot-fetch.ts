import { sendSignedIn } from "../sign-in/send-signed-in.ts";
import { type CopilotAccess, CopilotSignedOut } from "./copilot-auth.ts";
import { COPILOT_BASE_URL, EDITOR_HEADERS } from "./github-sign-in.ts";

const FIXED_HEADERS = {
  ...EDITOR_HEADERS,
  "copilot-integration-id": "vscode-chat",
} as const;

const API_VERSIONS: Readonly<Record<string, string>> = {
  "/models": "2026-07-01",
  "/auto": "2026-08-01",
};
const USUAL_API_VERSION = "2025-05-01";

/**
 * Signs requests to Copilot and sends them to where the account is served. Takes an address with
 * its options; those of a `Request` aren't read.
 */
export function copilotFetch(inner: typeof fetch, auth: CopilotAccess): typeof fetch {
  return async (input, init = {}) => {
    const url = String(input instanceof Request ? input.url : input);
    return sendSignedIn(auth, CopilotSignedOut, ({ token, baseUrl }) => {
      const headers = new Headers(init.headers);
      const own = {
        ...FIXED_HEADERS,
        "x-github-api-version": API_VERSIONS[pathOf(url)] ?? USUAL_API_VERSION,
        authorization: `Bearer ${token}`,
      };
      for (const [name, value] of Object.entries(own)) headers.set(name, value);
      return inner(placed(url, baseUrl), { ...init, headers: Object.fromEntries(headers) });
    });
  };
}

const pathOf = (url: string) => url.replace(COPILOT_BASE_URL, "");

/** The same path at the account's own address, where the API's version isn't part of it. */
function placed(url: string, baseUrl: string): string {
  if (!url.startsWith(COPILOT_BASE_URL)) return url;
  const path = url.slice(COPILOT_BASE_URL.length);
  return baseUrl + path.replace(/^\/v1\/responses/, "/responses");
}
