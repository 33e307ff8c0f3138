/*
 * Listens on a loopback port and answers the authorize URL, which carries a fresh state and the
 * hash of a fresh verifier. When the browser returns to the callback path, the handler checks the
 * state and hands the code, verifier and redirect address to `redeem`. The function has answered
 * its URL by then, so the outcome reaches the caller through `redeem` and `refused` alone.
 * Aborting the signal closes the server.
 */
import { createHash, randomBytes } from "node:crypto";
import type { ServerResponse } from "node:http";
import { type LoopbackServer, listenOnLoopback } from "../sign-in/loopback-server.ts";
import { MESSAGE_PAGE_HEADERS, type MessagePage, messagePage } from "../sign-in/message-page.ts";
import { authorizeUrl, type Grant } from "./openai-sign-in.ts";

export interface BrowserSignIn {
  /** 0 lets the system choose. */
  readonly port: number;
  /** Ends the sign-in, and with it the listening. */
  readonly signal: AbortSignal;
  /** Signs in with what the browser brought; fails when that doesn't work. */
  readonly redeem: (grant: Grant) => Promise<void>;
  readonly refused: (reason: string) => void;
}

const CALLBACK_PATH = "/auth/callback";

const SIGNED_IN: MessagePage = {
  heading: "You are signed in",
  text: "You can close this tab and go back to Velmora.",
};
const UNFINISHED: MessagePage = {
  heading: "Not signed in",
  text: "Velmora could not finish the sign-in. You can close this tab.",
};
const REFUSED: MessagePage = {
  heading: "Not signed in",
  text: "ChatGPT did not complete the sign-in. You can close this tab.",
};
const ANOTHER: MessagePage = {
  heading: "Not this sign-in",
  text: "That link is not from the sign-in Velmora started. Close this tab and start it again in Velmora.",
};

/** Waits for the browser on this computer to come back. Answers the page to open in it. */
export async function browserSignIn(options: BrowserSignIn): Promise<string> {
  const { port, signal, redeem, refused } = options;
  const verifier = randomBytes(64).toString("base64url");
  const state = randomBytes(32).toString("hex");
  // Set once the server listens, because with port 0 the real port is known only then.
  let redirectUri = "";
  // A browser may load the page twice, and the code counts once.
  let redeemed: Promise<MessagePage> | undefined;

  const server = await listen(port, async (url, _request, response) => {
    const { pathname, searchParams: query } = url;
    if (pathname !== CALLBACK_PATH) {
      response.writeHead(404).end();
      return;
    }
    // A foreign state gets a page and nothing more, so the open sign-in goes on waiting.
    if (query.get("state") !== state) {
      show(response, 400, ANOTHER);
      return;
    }
    const code = query.get("code");
    const error = query.get("error");
    if (error !== null || !code) {
      show(response, 400, REFUSED);
      refused(query.get("error_description") || error || "no code");
      return;
    }
    // A second load awaits the first promise and shows the same page. Both outcomes map to a page,
    // so a failed `redeem` doesn't reject here.
    redeemed ??= redeem({ code, verifier, redirectUri }).then(
      () => SIGNED_IN,
      () => UNFINISHED,
    );
    const page = await redeemed;
    show(response, page === SIGNED_IN ? 200 : 500, page);
  });
  redirectUri = `http://localhost:${server.port}${CALLBACK_PATH}`;
  // The signal may have aborted while the server was starting. No event follows then, and a
  // listener alone would leave the port held.
  if (signal.aborted) server.close();
  else signal.addEventListener("abort", server.close, { once: true });
  const challenge = createHash("sha256").update(verifier).digest("base64url");
  return authorizeUrl(redirectUri, challenge, state);
}

async function listen(
  port: number,
  answer: Parameters<typeof listenOnLoopback>[1],
): Promise<LoopbackServer> {
  try {
    return await listenOnLoopback(port, answer);
  } catch (error) {
    const isTaken = error instanceof Error && "code" in error && error.code === "EADDRINUSE";
    if (!isTaken) throw error;
    throw new Error(
      `Port ${port} is in use, probably by another sign-in (is the Codex CLI signing in?). Finish or close it and try again.`,
    );
  }
}

function show(response: ServerResponse, status: number, page: MessagePage): void {
  response.writeHead(status, MESSAGE_PAGE_HEADERS).end(messagePage(page));
}
