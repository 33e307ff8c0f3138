/*
 * Drives one page over its DevTools session and keeps a single state of it for the pane. Commands
 * such as load and resize go out to the browser, whose events come back through the listeners set
 * in the constructor. Both paths change the state through one method, which tells the pane only of
 * real differences, while pictures bypass it and go straight on. Preparing has to come before the
 * first load, since it turns on the events and the rules.
 */
import type {
  GuestFrame,
  GuestInput,
  GuestSize,
  GuestState,
} from "@velmora/protocol/desktop-guest";
import type { DevtoolsSession, Events } from "../runtime/browser/devtools.ts";
import { dispatchInput } from "./guest-input.ts";
import { GuestRules } from "./guest-rules.ts";
import { GUEST_BINDING, GUEST_SCRIPT, GUEST_WORLD, type PageFacts } from "./guest-script.ts";
import { toBrowser, toShown } from "./page-addresses.ts";
import type { WorkspacePages } from "./workspace-pages.ts";

export interface GuestEvents {
  readonly state: (state: GuestState) => void;
  readonly frame: (frame: GuestFrame) => void;
  /** The page wanted to open another one. */
  readonly open: (url: string) => void;
  readonly downloadBlocked: (filename: string) => void;
}

const PICTURE = "image/jpeg";

/** One page of the Browser pane, in the browser that nobody sees. */
export class GuestPage {
  readonly #page: DevtoolsSession;
  readonly #targetId: string;
  readonly #events: GuestEvents;
  readonly #rules: GuestRules;
  #state: GuestState = {
    url: "",
    title: "",
    icon: null,
    loading: true,
    canGoBack: false,
    error: null,
    cursor: "default",
  };
  /**
   * True while pictures were asked for, so that a resize knows whether to stop an earlier run.
   */
  #isShown = false;

  constructor(
    page: DevtoolsSession,
    targetId: string,
    pages: Pick<WorkspacePages, "handle">,
    events: GuestEvents,
  ) {
    this.#page = page;
    this.#targetId = targetId;
    this.#events = events;
    this.#rules = new GuestRules(page, targetId, pages, {
      current: () => this.#state.url,
      open: events.open,
    });
    // Listens before any command goes out, so the first events of the page aren't missed.
    this.#listen();
  }

  /** Settles when the page follows the pane's rules. */
  async prepare(): Promise<void> {
    const page = this.#page;
    // The commands leave in this order without waiting for each other's answers. The last one lets
    // a page that was held at its start run, so the script and the rules have to be ahead of it.
    await Promise.all([
      page.send("Page.enable"),
      page.send("Network.enable", { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }),
      page.send("Runtime.enable"),
      page.send("Runtime.addBinding", { name: GUEST_BINDING, executionContextName: GUEST_WORLD }),
      page.send("Page.addScriptToEvaluateOnNewDocument", {
        source: GUEST_SCRIPT,
        worldName: GUEST_WORLD,
      }),
      this.#rules.apply(),
      page.send("Runtime.runIfWaitingForDebugger"),
    ]);
  }

  get state(): GuestState {
    return this.#state;
  }

  get session(): DevtoolsSession {
    return this.#page;
  }

  async load(shown: string): Promise<void> {
    const url = toBrowser(shown);
    if (url === null) return;
    // Has to precede the navigation, whose request the rules judge before it leaves.
    this.#rules.allowNext(url);
    this.#change({ loading: true, error: null });
    const { errorText } = await this.#page.send("Page.navigate", { url });
    if (errorText) this.#couldNotLoad(errorText);
  }

  async goBack(): Promise<void> {
    const { entries, currentIndex } = await this.#page.send("Page.getNavigationHistory");
    // At the first entry the index is 0, and the entry at -1 is undefined.
    const entry = entries[currentIndex - 1];
    if (!entry || !this.#state.canGoBack) return;
    this.#rules.allowNext(entry.url);
    await this.#page.send("Page.navigateToHistoryEntry", { entryId: entry.id });
  }

  async reload(): Promise<void> {
    await this.#page.send("Page.reload");
  }

  async resize(size: GuestSize | null): Promise<void> {
    const page = this.#page;
    if (this.#isShown) await page.send("Page.stopScreencast");
    this.#isShown = size !== null;
    if (!size) return;
    const { width, height, scale } = size;
    // A width of 0.3 rounds to 0, which would switch the override off instead of making the page
    // tiny.
    await page.send("Emulation.setDeviceMetricsOverride", {
      width: Math.max(1, Math.round(width)),
      height: Math.max(1, Math.round(height)),
      deviceScaleFactor: scale,
      mobile: false,
    });
    // The limits are in device pixels: a width of 800 at a scale of 1.5 allows 1200.
    await page.send("Page.startScreencast", {
      format: "jpeg",
      quality: 85,
      maxWidth: Math.round(width * scale),
      maxHeight: Math.round(height * scale),
    });
  }

  async input(event: GuestInput): Promise<void> {
    await dispatchInput(this.#page, event);
  }

  async selectedText(): Promise<string> {
    const expression = "getSelection()?.toString() ?? ''";
    const { result } = await this.#page.send("Runtime.evaluate", { expression });
    return String(result.value ?? "");
  }

  #listen(): void {
    const page = this.#page;
    // The main frame of a page has the id of its target, so the events of embedded frames drop out
    // here.
    const ofPage = (frameId: string) => frameId === this.#targetId;
    page.on("Page.screencastFrame", ({ data, sessionId }) => {
      // Without this answer the browser soon stops sending pictures.
      page.send("Page.screencastFrameAck", { sessionId }).catch(() => {});
      this.#events.frame({ mime: PICTURE, dataBase64: data });
    });
    page.on("Page.frameStartedLoading", ({ frameId }) => {
      if (ofPage(frameId)) this.#change({ loading: true, error: null });
    });
    page.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (ofPage(frameId)) void this.#loaded();
    });
    page.on("Page.frameNavigated", ({ frame }) => {
      if (!ofPage(frame.id)) return;
      // After a failed load the frame holds the browser's own error page, and unreachableUrl keeps
      // the address that was meant. The old icon goes, as it belonged to the page before.
      this.#change({ url: toShown(frame.unreachableUrl ?? frame.url), icon: null });
      void this.#readHistory();
    });
    page.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (!ofPage(frameId)) return;
      this.#change({ url: toShown(url) });
      void this.#readHistory();
    });
    page.on("Network.loadingFailed", (event) => this.#failed(event));
    page.on("Runtime.bindingCalled", ({ payload }) => {
      // An icon of null means that the page has none to show, and undefined that this message says
      // nothing of it.
      const { cursor, icon }: PageFacts = JSON.parse(payload);
      if (cursor !== undefined) this.#change({ cursor });
      if (icon !== undefined) this.#change({ icon });
    });
    page.on("Page.downloadWillBegin", ({ suggestedFilename }) => {
      this.#events.downloadBlocked(suggestedFilename);
    });
  }

  #failed({ type, errorText, canceled }: Events["Network.loadingFailed"]): void {
    // Those of frames have no page of their own to tell it on.
    if (type === "Document" && !canceled) this.#couldNotLoad(errorText);
  }

  #couldNotLoad(errorText: string): void {
    if (errorText !== ABORTED) {
      // An error net::ERR_CONNECTION_REFUSED is told as ERR_CONNECTION_REFUSED.
      this.#change({ loading: false, error: errorText.replace(/^net::/, "") });
    }
  }

  async #loaded(): Promise<void> {
    // History comes first, so that the title is in place before the pane hears that loading is
    // over.
    await this.#readHistory();
    this.#change({ loading: false });
  }

  async #readHistory(): Promise<void> {
    const history = await this.#page.send("Page.getNavigationHistory").catch(() => null);
    if (!history) return;
    const { entries, currentIndex } = history;
    const before = entries[currentIndex - 1];
    this.#change({
      title: entries[currentIndex]?.title || this.#state.url,
      // Each page begins blank, which is no place to go back to.
      canGoBack: before !== undefined && !before.url.startsWith("about:"),
    });
  }

  /**
   * Builds a new object rather than altering the old one, so a state handed out earlier stays as
   * it was. A change to equal values tells nobody.
   */
  #change(change: Partial<GuestState>): void {
    const isSame = Object.entries(change).every(
      ([name, value]) => this.#state[name as keyof GuestState] === value,
    );
    if (isSame) return;
    this.#state = { ...this.#state, ...change };
    this.#events.state(this.#state);
  }
}

/** The page went elsewhere meanwhile, or may not go there. */
const ABORTED = "net::ERR_ABORTED";
