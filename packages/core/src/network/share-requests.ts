/*
 * Answers the HTTP requests that other devices send to a computer that shares itself. `answer`
 * checks the Host header, then passes `/api/` paths to a few fixed handlers and the rest to the
 * web app, if there is one. Signing in sets a cookie; signing out and fetching files read the
 * token back from the request and let the `ShareListener` judge it. Accounts and files stay behind
 * that listener, and nothing is kept here between requests.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { APP } from "@velmora/protocol/app";
import { blobResponse } from "@velmora/protocol/blob-http";
import { Credentials } from "@velmora/protocol/rpc/contract/accounts";
import { AccountError } from "../accounts/account-error.ts";
import { readRequest } from "../http/read-request.ts";
import { parseJson } from "../loose-values.ts";
import { FOR_EVER, sendJson, sendStream, sendText } from "./answers.ts";
import { localHostName } from "./local-host-name.ts";
import { bearerToken, clientOf, cookieToken, isSameOrigin, pathOf } from "./request-sender.ts";
import type { ShareListener } from "./share-listener.ts";
import type { WebApp } from "./web-app.ts";

/** The phone app asks for it before it connects. */
const MOBILE_PROTOCOL = 1;
const MAX_SIGN_IN_BYTES = 8 * 1024;
/**
 * Thirty days, and only for how long the browser keeps the cookie; whether its token still counts
 * is up to the listener.
 */
const SIGN_IN_SECONDS = 30 * 24 * 60 * 60;

const BAD_ORIGIN = { code: "bad_origin", message: "Cross-site request refused." };
const TOO_LARGE = { code: "too_large", message: "That request is too large." };
const INVALID_INPUT = { code: "invalid_input", message: "Enter your username and password." };
const NOT_FOUND = {
  code: "not_found",
  message:
    "A Velmora server has this; a computer shared on the network has sign-in with a password, sessions and files.",
};
const NOT_BY_THAT_NAME =
  "Open Velmora on this computer by its address on your network, such as http://192.168.1.20:7340.";

/** The HTTP side of the shared computer. */
export class ShareRequests {
  readonly #listener: ShareListener;
  /**
   * Null when no web app is served; paths outside `/api/` then get a 404.
   */
  readonly #webApp: WebApp | null;
  readonly #computerName: string;

  constructor(listener: ShareListener, webApp: WebApp | null, computerName: string) {
    this.#listener = listener;
    this.#webApp = webApp;
    this.#computerName = computerName;
  }

  async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // Must come first: for a foreign domain that points at this computer, Origin and Host agree,
    // so `isSameOrigin` would let it through. Only the name gives it away.
    if (!localHostName(request.headers.host)) return sendText(response, 421, NOT_BY_THAT_NAME);
    const path = pathOf(request);
    if (path === null) return sendText(response, 400, "Bad request");
    if (path.startsWith("/api/")) return this.#answerApi(request, response, path);
    if (this.#webApp) return this.#webApp(request, response, path);
    sendText(response, 404, "Not found");
  }

  async #answerApi(
    request: IncomingMessage,
    response: ServerResponse,
    path: string,
  ): Promise<void> {
    const { method } = request;
    // Answers any method and asks for no sign-in, so a device can find out what it has reached
    // before it has an account.
    if (path === "/api/health") return this.#tellHealth(response);
    if (method === "POST" && path === "/api/auth/login") return this.#signIn(request, response);
    if (method === "POST" && path === "/api/auth/logout") return this.#signOut(request, response);
    // Only 64 lower-case hex digits match. Otherwise `sha256` is undefined and the request ends in
    // the 404 below.
    const [, sha256] = /^\/api\/blobs\/([0-9a-f]{64})$/.exec(path) ?? [];
    if (sha256 && (method === "GET" || method === "HEAD")) {
      return this.#sendBlob(request, response, sha256);
    }
    sendJson(response, 404, NOT_FOUND);
  }

  #tellHealth(response: ServerResponse): void {
    sendJson(response, 200, {
      ok: true,
      app: "velmora",
      version: APP.version,
      mobileProtocol: MOBILE_PROTOCOL,
      name: this.#computerName,
    });
  }

  async #signIn(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // Comes before the body is read, so a refused page can't make this side take in its data.
    if (!isSameOrigin(request)) return sendJson(response, 403, BAD_ORIGIN);
    const client = clientOf(request, "web");
    const body = await readRequest(request, MAX_SIGN_IN_BYTES);
    if (body === undefined) return sendJson(response, 413, TOO_LARGE);
    // `safeParse` doesn't throw; input of the wrong shape leaves `credentials` undefined.
    const { data: credentials } = Credentials.safeParse(parseJson(body));
    if (!credentials) return sendJson(response, 400, INVALID_INPUT);
    try {
      const { token, user } = await this.#listener.login(credentials, client);
      // The token travels only in the cookie, and the body names just the person, so scripts of
      // the page never get to see it.
      sendJson(response, 200, { user }, signInCookie(token, SIGN_IN_SECONDS));
    } catch (error) {
      // Only refusals by the listener become an answer here; any other error goes on to the caller
      // of `answer`.
      if (!(error instanceof AccountError)) throw error;
      const { code, message } = error;
      sendJson(response, code === "rate_limited" ? 429 : 400, { code, message });
    }
  }

  async #signOut(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (!isSameOrigin(request)) return sendJson(response, 403, BAD_ORIGIN);
    const signIn = this.#signInOf(request);
    if (signIn) this.#listener.logout(signIn.sessionId);
    // Sent even when no sign-in was found, so a browser with an outdated token gets rid of it too.
    // An age of 0 deletes the cookie, and using the same function keeps name and path equal,
    // without which the old one would stay.
    sendJson(response, 200, { ok: true }, signInCookie("", 0));
  }

  async #sendBlob(
    request: IncomingMessage,
    response: ServerResponse,
    sha256: string,
  ): Promise<void> {
    const signIn = this.#signInOf(request);
    if (!signIn) return sendJson(response, 401, { code: "unauthenticated" });
    const source = await this.#listener.blobSource(signIn.user.id, sha256);
    // The same answer for a file that doesn't exist and one that this person may not have.
    if (!source) return sendText(response, 404, "Not found");

    // The address holds the file's hash, so a browser may keep the file for good; `private` keeps
    // it out of caches that several people share.
    const headers = { "Cache-Control": `private, ${FOR_EVER}` };
    const {
      status,
      headers: all,
      body,
    } = await blobResponse(source, request.headers.range, headers);
    response.writeHead(status, Object.fromEntries(all));
    // HEAD gets the same status and headers as GET. Its body is cancelled unread, so that the
    // source is let go.
    if (body && request.method === "GET") return sendStream(body, response);
    await body?.cancel();
    response.end();
  }

  #signInOf(request: IncomingMessage): ReturnType<ShareListener["authenticate"]> {
    // The bearer token counts only when there is no cookie; a cookie that the listener turns down
    // isn't followed by a second try.
    const token = cookieToken(request) ?? bearerToken(request);
    return token === undefined ? null : this.#listener.authenticate(token);
  }
}

/** Without `Secure`: the local network has no certificates. */
function signInCookie(token: string, seconds: number): { "Set-Cookie": string } {
  // `HttpOnly` hides the cookie from scripts, and `SameSite=Lax` keeps browsers from sending it
  // with POST requests from other sites.
  return {
    "Set-Cookie": `${APP.cookie}=${token}; HttpOnly; SameSite=Lax; Path=/; Max-Age=${seconds}`,
  };
}
