/*
 * Shows a provider's sign-in in a separate browser process with a passing profile, and steers it
 * over the DevTools protocol. The first page is found, given cookies and a fixed title, and sent
 * to the provider; its document requests are then held one by one until a redirect shows the
 * outcome or the page goes away. Whatever the end, the process is closed before its profile is
 * removed, and only then does the outcome settle.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type { IdentityOutcome } from "@velmora/protocol/desktop-bridge";
import { BrowserProcess } from "../runtime/browser/browser-process.ts";
import { passingProfile } from "../runtime/browser/browser-profile.ts";
import type { DevtoolsSession, Events } from "../runtime/browser/devtools.ts";
import { displayEnvironment } from "../runtime/browser/display-access.ts";
import { connectOutcome } from "./connect-outcome.ts";
import type { Cookie } from "./start-linking.ts";

export interface SignIn {
  readonly program: string;
  readonly env: NodeJS.ProcessEnv;
  readonly isHidden: boolean;
  readonly serverUrl: string;
  readonly providerName: string;
  /** The provider's page, and what the browser has to know there. */
  readonly url: string;
  readonly cookies: readonly Cookie[];
}

export interface SignInWindow {
  /** Settles once the window is closed and nothing of the sign-in is left on this computer. */
  readonly outcome: Promise<IdentityOutcome>;
  focus(): void;
  close(): void;
}

const SIZE = { width: 520, height: 720 };

/** Opens the provider's pages in a browser of their own, which is thrown away afterwards. */
export function openSignInWindow(signIn: SignIn): SignInWindow {
  const { program, env, isHidden } = signIn;
  const profile = passingProfile();
  // A window without tabs needs a page to begin with.
  const first = join(profile.folder, "opening.html");
  writeFileSync(first, "<!doctype html><title>Velmora</title>", { mode: 0o644 });
  const opens = pathToFileURL(first).href;
  const process = new BrowserProcess({
    program,
    profile,
    env: displayEnvironment(env, profile),
    hasDisplay: !isHidden,
    opens,
  });
  const { browser } = process.devtools;
  // Null until the first page is found; focusing before that does nothing.
  let page: DevtoolsSession | null = null;
  // Gives no outcome itself. The end of the browser makes the run below settle.
  const close = () => void process.close();
  const run = async (): Promise<IdentityOutcome> => {
    try {
      const found = await firstPage(browser, opens, isHidden);
      page = process.devtools.session(found.sessionId);
      return await follow(signIn, browser, page, found.targetInfo.targetId);
    } catch {
      // The browser ended, however that came.
      return { status: "cancelled" };
    } finally {
      // The order matters: a browser still running would be using the folder that is removed next.
      await process.close();
      profile.remove();
    }
  };
  return {
    outcome: run(),
    focus: () => void page?.send("Page.bringToFront").catch(() => {}),
    close,
  };
}

type Attached = Events["Target.attachedToTarget"];

/** Any page beside the first is closed as soon as it opens. */
async function firstPage(
  browser: DevtoolsSession,
  url: string,
  isHidden: boolean,
): Promise<Attached> {
  const first = Promise.withResolvers<Attached>();
  let isFound = false;
  // Listens before attaching is turned on, so the first page can't be missed. The listener stays
  // for the whole sign-in, which is how later pop-ups are closed too.
  browser.on("Target.attachedToTarget", (event) => {
    const { type, targetId } = event.targetInfo;
    if (type !== "page") return;
    if (isFound) browser.send("Target.closeTarget", { targetId }).catch(() => {});
    isFound = true;
    // Later pages come here as well, but a promise keeps its first value.
    first.resolve(event);
  });
  await browser.send("Browser.grantPermissions", { permissions: [] });
  // Flat sessions share the browser's connection and are told apart by the session id that comes
  // with the event.
  const flags = { autoAttach: true, waitForDebuggerOnStart: false, flatten: true };
  await browser.send("Target.setAutoAttach", flags);
  if (isHidden) await browser.send("Target.createTarget", { url, newWindow: true });
  return await first.promise;
}

async function follow(
  signIn: SignIn,
  browser: DevtoolsSession,
  page: DevtoolsSession,
  targetId: string,
): Promise<IdentityOutcome> {
  const { serverUrl, providerName, url, cookies } = signIn;
  // Several things may end the sign-in, and the first one counts: a closing page after a known
  // outcome changes nothing.
  const ended = Promise.withResolvers<IdentityOutcome>();
  browser.on("Target.detachedFromTarget", (event) => {
    if (event.targetId === targetId) ended.resolve({ status: "cancelled" });
  });
  page.on("Fetch.requestPaused", ({ requestId, request, redirectedRequestId }) => {
    // Only a request that came from a redirect can be the end. A redirect from /back to
    // /?signIn=taken gives a failure with the code "taken", while a plain visit to the same
    // address just goes on.
    const outcome = redirectedRequestId ? connectOutcome(request.url, serverUrl) : null;
    if (outcome) ended.resolve(outcome);
    // A held request must get an answer, or the page would wait. The one that tells the outcome is
    // aborted, so the server's front page doesn't load in this window.
    const answer = outcome
      ? page.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
      : page.send("Fetch.continueRequest", { requestId });
    answer.catch(() => {});
  });
  // All of this must be in place before the navigation: the cookies go with its requests, and a
  // quick redirect could otherwise pass unseen.
  await Promise.all([
    page.send("Page.enable"),
    page.send("Fetch.enable", { patterns: [{ resourceType: "Document" }] }),
    page.send("Page.addScriptToEvaluateOnNewDocument", {
      source: titleScript(`Connect ${providerName}`),
      worldName: "velmora-title",
    }),
    browser.send("Storage.setCookies", { cookies: [...cookies] }),
    browser.send("Target.setDiscoverTargets", { discover: true }),
  ]);
  const { windowId } = await browser.send("Browser.getWindowForTarget", { targetId });
  await browser.send("Browser.setWindowBounds", { windowId, bounds: SIZE });
  // An aborted navigation is no failure by itself: the handler above causes one when the redirects
  // lead straight to the outcome. Other errors, such as a refused connection, end the sign-in with
  // a message.
  const opening = page.send("Page.navigate", { url }).then(({ errorText }) => {
    if (!errorText || errorText === "net::ERR_ABORTED") return;
    const message = `Couldn’t open ${providerName}: ${errorText}`;
    ended.resolve({ status: "failed", message });
  });
  // It fails when the window closes first, which is told above.
  opening.catch(() => {});
  return await ended.promise;
}

/** The window says where the person is, whatever the page calls itself. */
const titleScript = (title: string) => `if (top === self) {
  const title = ${JSON.stringify(title)} + (location.host && " — " + location.host);
  const keep = () => { if (document.title !== title) document.title = title; };
  new MutationObserver(keep).observe(document, { childList: true, subtree: true, characterData: true });
}`;
