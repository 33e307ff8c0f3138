/*
 * Turns a browser's sign-in requests into calls on the backend, and their results into JSON,
 * cookies or redirects. `routeFor` picks a route by method and path, then the origin is checked,
 * the body read and the present sign-in looked up from the cookie. The route returns an `Answer`,
 * which `send` alone writes out, while a refusal is thrown and goes through `refusalOf`. An OpenID
 * sign-in takes two requests, and a cookie with the flow's id ties them together.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { AccountError } from "@velmora/core/accounts/account-error";
import type { AuthInfo } from "@velmora/core/accounts/account-service";
import type { Backend } from "@velmora/core/backend/create-backend";
import { readRequest } from "@velmora/core/http/read-request";
import { sendJson } from "@velmora/core/network/answers";
import { cookieToken, isSameOrigin } from "@velmora/core/network/request-sender";
import {
  OAUTH_CALLBACK_PATH,
  sendSignInOutcome,
} from "@velmora/core/providers/sign-in/loopback-callback";
import { APP } from "@velmora/protocol/app";
import { appError, RpcError } from "@velmora/protocol/rpc/jsonrpc";
import { OIDC_PATH } from "@velmora/protocol/ws-auth";
import { originOf, webClient } from "./browser-client.ts";
import type { Door } from "./door.ts";
import { openWindow } from "./open-window.ts";

/** What a route tells the browser; `token` starts a sign-in that the browser keeps, null ends it. */
interface Answer {
  readonly body?: object;
  /**
   * Leaving it out isn't the same as null: the browser then keeps whatever sign-in it has.
   */
  readonly token?: string | null;
  readonly cookies?: readonly string[];
  /**
   * When this is set, `send` redirects and ignores `body`.
   */
  readonly goTo?: string;
}

interface Call {
  readonly request: IncomingMessage;
  // biome-ignore lint/suspicious/noExplicitAny: each procedure checks what it gets.
  readonly body: any;
  /**
   * Null when the cookie is missing or no longer valid. Routes that need a person pass it to
   * `personOf`.
   */
  readonly signIn: AuthInfo | null;
}

type Route = (call: Call) => Answer | Promise<Answer>;

const FLOW_COOKIE = "velmora_oidc";
/**
 * Lax, since the provider sends the person back by a plain navigation from another site, on which
 * Strict would hold the cookies back.
 */
const keep = "HttpOnly; SameSite=Lax; Path=/";

/** Browsers keep their sign-in as a cookie, which they get at the addresses of a server's sign-ins. */
export function browserDoor(backend: () => Backend): Door {
  return {
    client: webClient,
    token: cookieToken,
    async answer(request, response, path) {
      // The backend is asked for anew on each request, so one that has been replaced is picked up
      // without a new door.
      if (path !== OAUTH_CALLBACK_PATH) return signInRoutes(backend())(request, response, path);
      const { searchParams } = new URL(request.url ?? "", originOf(request));
      // A missing cookie becomes an empty token, and without a sign-in `me` is null.
      const me = backend().authenticate(cookieToken(request) ?? "")?.user.id ?? null;
      sendSignInOutcome(response, await backend().finishSignIn(searchParams, me));
      return true;
    },
  };
}

function signInRoutes(backend: Backend) {
  const site = (request: IncomingMessage) => ({ name: APP.name, origin: originOf(request) });

  /** The procedure knows the rules, and whom it may let in. */
  const byProcedure =
    (name: "auth.setup" | "auth.login" | "auth.acceptInvite"): Route =>
    async ({ request, body }) => {
      // The window lives for this one call and has no token. It carries the browser's address and
      // user agent, and is closed on a refusal too.
      const window = openWindow(backend, { client: webClient(request) });
      try {
        // `clientKind` comes after the spread, so the body can't set another. The token goes into
        // the cookie only; the page is told just the user.
        const { token, user } = await window.call(name, { ...body, clientKind: "web" });
        return { token, body: { user } };
      } finally {
        window.close();
      }
    };

  const routes: Readonly<Record<string, Route>> = {
    "/api/auth/setup": byProcedure("auth.setup"),
    "/api/auth/login": byProcedure("auth.login"),
    "/api/auth/invite": byProcedure("auth.acceptInvite"),
    "/api/auth/logout": ({ signIn }) => {
      if (signIn) backend.logout(signIn.sessionId);
      // Sent even if nobody was signed in, so a stale cookie is cleared as well.
      return { token: null };
    },
    "/api/auth/passkey/options": async ({ request }) => ({
      body: await backend.passkeys.authenticationOptions(site(request)),
    }),
    "/api/auth/passkey": async ({ request, body: { flowId, response } }) => {
      const client = webClient(request);
      const signedIn = await backend.passkeys.signIn(flowId, response, site(request), client);
      return { token: signedIn.token, body: { user: signedIn.user } };
    },
    "/api/passkeys/options": async ({ request, signIn }) => ({
      body: await backend.passkeys.registrationOptions(personOf(signIn), site(request)),
    }),
    "/api/passkeys": async ({ request, signIn, body: { flowId, response, name } }) => ({
      body: await backend.passkeys.register(
        personOf(signIn),
        flowId,
        response,
        site(request),
        name,
      ),
    }),
  };

  const startOidc =
    (id: string): Route =>
    async ({ request, signIn, body }) => {
      // The provider sends the browser back here, so `OIDC_PATH` has to agree with the pattern in
      // `routeFor`.
      const back = `${originOf(request)}${OIDC_PATH}/${id}/callback`;
      // Linking adds the provider to an account that exists, so it needs a person who is signed
      // in.
      const linkTo = body.link ? personOf(signIn).id : null;
      const { flowId, url } = await backend.oidc.begin(id, back, linkTo);
      // The page gets the address as JSON and goes there itself. The flow's cookie lasts ten
      // minutes.
      return { body: { url }, cookies: [`${FLOW_COOKIE}=${flowId}; ${keep}; Max-Age=600`] };
    };

  const finishOidc =
    (id: string): Route =>
    async ({ request, signIn }) => {
      // From `a=1; velmora_oidc=f7; b=2` this takes `f7`. Without the cookie an empty id is passed
      // on.
      const flowId = new RegExp(`${FLOW_COOKIE}=([^;]+)`).exec(request.headers.cookie ?? "")?.[1];
      const query = new URL(request.url ?? "", originOf(request)).search;
      const [client, me] = [webClient(request), signIn?.user.id ?? null];
      try {
        const done = await backend.oidc.finish(id, flowId ?? "", query, me, client);
        // Without `signedIn` the spread adds nothing, so `token` stays undefined and the browser's
        // cookie is left alone.
        return { goTo: "/", ...("signedIn" in done && { token: done.signedIn.token }) };
      } catch (error) {
        // The browser came here by navigating, so a refusal has to lead back to the app; JSON
        // would be shown as the page itself.
        return { goTo: `/?signIn=${refusalOf(error).code}` };
      }
    };

  const routeFor = ({ method }: IncomingMessage, path: string): Route | undefined => {
    // `/api/auth/oidc/club-1/start` gives the id `club-1` and the step `start`. Any other path
    // leaves `step` undefined and falls through to the fixed routes.
    const [, id = "", step] = /^\/api\/auth\/oidc\/([\w-]+)\/(start|callback)$/.exec(path) ?? [];
    // The callback is the only GET answered here, so a GET to a fixed route counts as not found.
    if (method === "GET") return step === "callback" ? finishOidc(id) : undefined;
    return step === "start" ? startOidc(id) : routes[path];
  };

  return async (request: IncomingMessage, response: ServerResponse, path: string) => {
    const route = routeFor(request, path);
    // False leaves the response untouched, for the caller to answer.
    if (!route) return false;
    // Checked before the body is read and before any route acts on the cookie.
    if (!isSameOrigin(request)) {
      sendJson(response, 403, { code: "bad_origin", message: "Cross-site request refused." });
      return true;
    }
    try {
      // A body may have 64 KiB at most. A GET has none, and becomes an empty object below.
      const text = request.method === "GET" ? "" : await readRequest(request, 64 * 1024);
      const signIn = backend.authenticate(cookieToken(request) ?? "");
      const answer = await route({ request, body: JSON.parse(text || "{}"), signIn });
      send(response, answer);
    } catch (error) {
      const refusal = refusalOf(error);
      sendJson(response, refusal.code === "invalid_credentials" ? 401 : 400, refusal);
    }
    return true;
  };
}

/** The header that signs a browser in, or out with null. */
export function signInCookie(token: string | null): string {
  // Thirty days is 2,592,000 seconds. For null the value is empty and the age 0, which makes the
  // browser drop the cookie; name and path must be the same both times for that.
  return `${APP.cookie}=${token ?? ""}; ${keep}; Max-Age=${token === null ? 0 : 30 * 24 * 60 * 60}`;
}

function send(response: ServerResponse, { body = {}, token, cookies = [], goTo }: Answer): void {
  // A token, even null, adds its cookie after the route's own. An array gives each cookie a header
  // line of its own, as cookies can't share one.
  const all = token === undefined ? cookies : [...cookies, signInCookie(token)];
  if (all.length > 0) response.setHeader("Set-Cookie", [...all]);
  if (goTo === undefined) sendJson(response, 200, body);
  else response.writeHead(302, { Location: goTo }).end();
}

function personOf(signIn: AuthInfo | null): AuthInfo["user"] {
  if (signIn) return signIn.user;
  throw appError("unauthenticated", "Sign in to continue.");
}

/** What a person may know of a failure. */
function refusalOf(error: unknown): { readonly code: string; readonly message: string } {
  if (error instanceof AccountError) return { code: error.code, message: error.message };
  if (error instanceof RpcError) {
    // An error without a code of its own is reported as "failed".
    const { code } = (error.data ?? {}) as { code?: string };
    return { code: code ?? "failed", message: error.message };
  }
  // Anything else isn't a refusal, so it is thrown on and none of its text reaches the browser
  // from here.
  throw error;
}
