import type { ServerResponse } from "node:http";
import { APP } from "@velmora/protocol/app";
import { listenOnLoopback } from "./loopback-server.ts";
import { MESSAGE_PAGE_HEADERS, messagePage } from "./message-page.ts";

export const OAUTH_CALLBACK_PATH = "/oauth/callback";

export interface LoopbackCallback {
  /** Where the sign-in page is to send the browser back to. */
  readonly redirectUrl: string;
  close(): void;
}

/**
 * Receives the browser's return from a sign-in that was started on this computer, and shows the
 * person how it went.
 * @param finish answers why the sign-in failed, or null
 */
export async function loopbackCallback(
  finish: (query: URLSearchParams) => Promise<string | null>,
): Promise<LoopbackCallback> {
  const { port, close } = await listenOnLoopback(0, async (url, _request, response) => {
    if (url.pathname !== OAUTH_CALLBACK_PATH) {
      response.writeHead(404).end();
      return;
    }
    const failure = await finish(url.searchParams).catch((error: Error) => error.message);
    sendSignInOutcome(response, failure);
  });
  return { redirectUrl: `http://127.0.0.1:${port}${OAUTH_CALLBACK_PATH}`, close };
}

/**
 * Tells the person in the browser how it went.
 * @param failure why the sign-in didn't finish, or null when it did
 */
export function sendSignInOutcome(response: ServerResponse, failure: string | null): void {
  const heading = failure === null ? "Signed in" : "Sign-in didn’t finish";
  const text = failure ?? "You can close this tab and go back to Velmora.";
  const page = messagePage({ title: `${heading} · ${APP.name}`, heading, text });
  response.writeHead(failure === null ? 200 : 400, MESSAGE_PAGE_HEADERS).end(page);
}
