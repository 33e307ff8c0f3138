/*
 * Judges the paused requests of a page. A navigation of the page itself has to be the one that was
 * allowed beforehand or lead somewhere its current address may reach; requests for workspace files
 * are then answered from here, and the others continue to the network. Nothing is paused until the
 * patterns have been applied. A page's wish for a new window goes to the owner, at most once per
 * interval.
 */
import type { DevtoolsSession, Events } from "../runtime/browser/devtools.ts";
import { grantOf, isReachable, PAGES_PATTERN, toBrowser, toShown } from "./page-addresses.ts";
import type { WorkspacePages } from "./workspace-pages.ts";

const OPEN_INTERVAL_MS = 500;

/** Where a page of the pane may go, and which other pages it may have opened. */
export class GuestRules {
  readonly #page: DevtoolsSession;
  readonly #targetId: string;
  readonly #pages: Pick<WorkspacePages, "handle">;
  readonly #current: () => string;
  #allowed: string | null = null;

  constructor(
    page: DevtoolsSession,
    targetId: string,
    pages: Pick<WorkspacePages, "handle">,
    guest: { readonly current: () => string; readonly open: (url: string) => void },
    now: () => number = Date.now,
  ) {
    this.#page = page;
    this.#targetId = targetId;
    this.#pages = pages;
    this.#current = () => toBrowser(guest.current()) ?? "";
    // Lets the first one through even if the clock starts at 0: 0 − (−500) isn't below 500.
    let lastOpened = -OPEN_INTERVAL_MS;
    page.on("Fetch.requestPaused", (event) => void this.#decide(event).catch(() => {}));
    page.on("Page.windowOpen", ({ url }) => {
      if (!isReachable(this.#current(), url) || now() - lastOpened < OPEN_INTERVAL_MS) return;
      lastOpened = now();
      guest.open(toShown(url));
    });
  }

  async apply(): Promise<void> {
    // Documents are paused for the navigation check, wherever they lead, and the second pattern
    // catches images, scripts and other requests for workspace files.
    const patterns = [{ resourceType: "Document" as const }, { urlPattern: PAGES_PATTERN }];
    await this.#page.send("Fetch.enable", { patterns });
  }

  /** The person may go anywhere, unlike the page. */
  allowNext(url: string): void {
    this.#allowed = url;
  }

  async #decide(event: Events["Fetch.requestPaused"]): Promise<void> {
    const { requestId, request, frameId, resourceType } = event;
    const isNavigation = resourceType === "Document" && frameId === this.#targetId;
    if (isNavigation && !this.#mayGoTo(request.url)) {
      await this.#page.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    } else if (grantOf(request.url) === null) {
      await this.#page.send("Fetch.continueRequest", { requestId });
    } else {
      const answer = await this.#pages.handle(request.method, request.url);
      await this.#page.send("Fetch.fulfillRequest", {
        requestId,
        responseCode: answer.status,
        responseHeaders: [...answer.headers].map(([name, value]) => ({ name, value })),
        body: Buffer.from(await answer.arrayBuffer()).toString("base64"),
      });
    }
  }

  #mayGoTo(url: string): boolean {
    const isAllowed = this.#allowed === url;
    // Cleared by any navigation, matching or not, so one permission serves one request. A redirect
    // comes as another request and has to be reachable by itself.
    this.#allowed = null;
    return isAllowed || isReachable(this.#current(), url);
  }
}
