import type { DevtoolsSession } from "../browser/devtools.ts";

interface PolicyOptions {
  readonly page: DevtoolsSession;
  readonly targetId: string;
  readonly origin: string;
  readonly credentials: { readonly username: string; readonly password: string };
  readonly openOutside: (url: string) => void;
}

/**
 * Keeps a window on the app's own pages: whatever else it wants to show opens in the person's browser.
 * Gives the browser the password of the server that has these pages.
 */
export class PagePolicy {
  readonly #options: PolicyOptions;

  constructor(options: PolicyOptions) {
    this.#options = options;
    const { page, credentials, openOutside } = options;
    page.on("Fetch.requestPaused", ({ requestId, request, frameId }) => {
      const mayLoad = this.#mayLoad(request.url, frameId);
      const answer = mayLoad
        ? page.send("Fetch.continueRequest", { requestId })
        : page.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      // The page may be gone by now.
      answer.catch(() => {});
      if (!mayLoad) openOutside(request.url);
    });
    page.on("Fetch.authRequired", ({ requestId, authChallenge }) => {
      const isOurs = authChallenge.source === "Proxy";
      const authChallengeResponse = isOurs
        ? ({ response: "ProvideCredentials", ...credentials } as const)
        : ({ response: "CancelAuth" } as const);
      page.send("Fetch.continueWithAuth", { requestId, authChallengeResponse }).catch(() => {});
    });
    page.on("Page.windowOpen", ({ url }) => openOutside(url));
  }

  /** What frames may show is said by the pages' content policy. */
  #mayLoad(url: string, frameId: string): boolean {
    const { origin, targetId } = this.#options;
    return frameId !== targetId || URL.parse(url)?.origin === origin;
  }
}
