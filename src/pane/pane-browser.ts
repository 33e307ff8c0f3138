import { BrowserProcess } from "../runtime/browser/browser-process.ts";
import { lastingProfile } from "../runtime/browser/browser-profile.ts";
import type { Events } from "../runtime/browser/devtools.ts";
import { type GuestEvents, GuestPage } from "./guest-page.ts";
import type { WorkspacePages } from "./workspace-pages.ts";

export interface OpenedGuest {
  readonly page: GuestPage;
  readonly targetId: string;
  close(): void;
}

export interface PaneBrowserOptions {
  /** Null when there is none. */
  readonly program: () => string | null;
  readonly env: NodeJS.ProcessEnv;
  /** Keeps cookies and what pages store, apart from the app's own. */
  readonly profileFolder: string;
  readonly pages: Pick<WorkspacePages, "handle">;
}

/** The browser of the Browser pane. It starts with the first page, and shows them to nobody. */
export class PaneBrowser {
  readonly #options: PaneBrowserOptions;
  /** Pages that were asked for, by the address at which each begins. */
  readonly #awaited = new Map<string, (found: Events["Target.attachedToTarget"]) => void>();
  #process: Promise<BrowserProcess> | null = null;
  #lastPage = 0;

  constructor(options: PaneBrowserOptions) {
    this.#options = options;
  }

  async open(events: GuestEvents): Promise<OpenedGuest> {
    this.#process ??= this.#start();
    const { devtools } = await this.#process;
    const url = `about:blank#${++this.#lastPage}`;
    const found = Promise.withResolvers<Events["Target.attachedToTarget"]>();
    this.#awaited.set(url, found.resolve);
    // Each in a window of its own: only the front page of a window is drawn.
    await devtools.browser.send("Target.createTarget", { url, newWindow: true });
    const { sessionId, targetInfo } = await found.promise;
    const { targetId } = targetInfo;
    const page = new GuestPage(devtools.session(sessionId), targetId, this.#options.pages, events);
    await page.prepare();
    const close = () => {
      devtools.browser.send("Target.closeTarget", { targetId }).catch(() => {});
    };
    return { page, targetId, close };
  }

  async close(): Promise<void> {
    await (await this.#process)?.close();
  }

  async #start(): Promise<BrowserProcess> {
    const { env, profileFolder } = this.#options;
    const program = this.#options.program();
    if (!program) throw new Error("There is no browser for this pane.");
    const profile = lastingProfile(profileFolder);
    const process = new BrowserProcess({ program, env, profile, hasDisplay: false });
    void process.ended.then(() => {
      this.#process = null;
    });
    const { browser } = process.devtools;
    browser.on("Target.attachedToTarget", (event) => {
      const { type, url, targetId } = event.targetInfo;
      const take = this.#awaited.get(url);
      this.#awaited.delete(url);
      if (take) take(event);
      else if (type === "page") {
        // One that a page opened; the pane hears of it and opens its own.
        browser.send("Target.closeTarget", { targetId }).catch(() => {});
      } else {
        const other = process.devtools.session(event.sessionId);
        other.send("Runtime.runIfWaitingForDebugger").catch(() => {});
      }
    });
    await Promise.all([
      browser.send("Browser.grantPermissions", { permissions: [] }),
      browser.send("Browser.setDownloadBehavior", { behavior: "deny", eventsEnabled: true }),
      browser.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
      }),
    ]);
    return process;
  }
}
