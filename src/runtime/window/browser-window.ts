/*
 * Drives one window over two DevTools sessions: the page's own for scripts, navigation and
 * pictures, and the browser's for the frame around it. What the page says arrives through a
 * binding and passes when it comes from a known script context of the app's origin; what the app
 * says is evaluated in the page as a call of its receiver. The constructor subscribes before
 * prepare turns the events on, so no context is missed, and prepare has to come before load.
 * Crashes and closing are reported from outside, through pageWentAway and wasClosed.
 */
import type { FromShell } from "../../bridge/line-messages.ts";
import type { AppWindow, PageCapture, PageGone, WindowState } from "../app-window.ts";
import type { DevtoolsSession } from "../browser/devtools.ts";
import type { Rectangle } from "../displays.ts";
import { runProgram } from "../run-program.ts";
import { PagePolicy } from "./page-policy.ts";
import { raiseForGood } from "./raise-for-good.ts";

export interface WindowSetup {
  /**
   * Takes the commands for the window and its target; those for what is inside go to the page's
   * session.
   */
  readonly browser: DevtoolsSession;
  readonly page: DevtoolsSession;
  readonly targetId: string;
  /** Of the app's own pages. */
  readonly origin: string;
  /** Runs before each of them. */
  readonly script: string;
  readonly credentials: { readonly username: string; readonly password: string };
  readonly received: (window: AppWindow, text: string, reply: (message: FromShell) => void) => void;
  /** An address that the page can't go to itself. */
  readonly openOutside: (url: string) => void;
}

/** What the script finds its line under, and what the shell finds it under. */
export const BINDING = "velmoraShell";
export const RECEIVER = "velmoraReceive";

/**
 * Counts up for the whole process and is never reused, so the title that raiseForGood makes from
 * an id fits one window only.
 */
let lastId = 0;

/** A window of the app's browser, which shows the app's own pages only. */
export class BrowserWindow implements AppWindow {
  readonly id = ++lastId;
  readonly #setup: WindowSetup;
  /** The page's own script contexts; frames have others. */
  readonly #contexts = new Set<number>();
  readonly #navigated = new Set<() => void>();
  readonly #pageGone = new Set<(gone: PageGone) => void>();
  readonly #closed = new Set<() => void>();
  /**
   * Zero until #window has asked for it.
   */
  #windowId = 0;
  #isClosed = false;

  constructor(setup: WindowSetup) {
    this.#setup = setup;
    const { page, targetId, origin, received } = setup;
    // A page's main frame has the id of its target. The check leaves out frames, isolated worlds
    // and documents of other origins.
    page.on("Runtime.executionContextCreated", ({ context }) => {
      const { frameId, isDefault } = context.auxData ?? {};
      if (frameId === targetId && isDefault && context.origin === origin) {
        this.#contexts.add(context.id);
      }
    });
    page.on("Runtime.executionContextDestroyed", ({ executionContextId }) => {
      this.#contexts.delete(executionContextId);
    });
    page.on("Runtime.executionContextsCleared", () => this.#contexts.clear());
    page.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      // The binding exists in every context, frames included, so a call from one that isn't known
      // is dropped without an answer.
      if (name !== BINDING || !this.#contexts.has(executionContextId)) return;
      received(this, payload, (message) => this.#deliver(message));
    });
    page.on("Page.frameStartedNavigating", ({ frameId, navigationType }) => {
      // A move within the document, such as a new hash, keeps the page and its contexts, so
      // listeners don't hear of it.
      if (frameId !== targetId || navigationType === "sameDocument") return;
      // Goes over a copy: a listener added during the round waits for the next one.
      for (const listener of [...this.#navigated]) listener();
    });
  }

  /** Gives the pages that load from now on their bridge. */
  async prepare(): Promise<void> {
    const { page, script } = this.#setup;
    // Has to listen before Fetch.enable is sent: a request paused with nobody to answer it would
    // never go on. The page itself is let go by the last command below.
    new PagePolicy(this.#setup);
    // Only documents are paused for the policy; scripts and pictures load without asking.
    const patterns = [{ resourceType: "Document" as const }];
    // The order counts, not the answers: the page gets all of them at once.
    await Promise.all([
      page.send("Page.enable"),
      page.send("Runtime.enable"),
      page.send("Runtime.addBinding", { name: BINDING }),
      page.send("Page.addScriptToEvaluateOnNewDocument", { source: script }),
      page.send("Fetch.enable", { handleAuthRequests: true, patterns }),
      page.send("Runtime.runIfWaitingForDebugger"),
    ]);
  }

  load(url: string): void {
    // It answers when the page has come, if that is ever.
    this.#setup.page.send("Page.navigate", { url }).catch(() => {});
  }

  get page(): DevtoolsSession {
    return this.#setup.page;
  }

  get isClosed(): boolean {
    return this.#isClosed;
  }

  async show(): Promise<void> {
    const { bounds } = await this.#window();
    // A maximized or full-screen window is shown already and keeps its state.
    if (bounds.windowState === "minimized") {
      await this.#changeBounds({ windowState: "normal" });
    }
  }

  async focus(): Promise<void> {
    await this.show();
    await this.#setup.page.send("Page.bringToFront");
  }

  async keepOnTop(): Promise<void> {
    await raiseForGood(this.id, (expression) => this.#evaluate(expression));
  }

  async minimize(): Promise<void> {
    await this.setState("minimized");
  }

  async state(): Promise<WindowState> {
    return (await this.#window()).bounds.windowState ?? "normal";
  }

  async setState(windowState: WindowState): Promise<void> {
    await this.#changeBounds({ windowState });
  }

  async toggleFullScreen(): Promise<void> {
    const { bounds } = await this.#window();
    const isFull = bounds.windowState === "fullscreen";
    await this.#changeBounds({ windowState: isFull ? "normal" : "fullscreen" });
  }

  async edit(command: string): Promise<void> {
    const { page } = this.#setup;
    // The command rides on a key press that names no key, so the focused field carries it out as
    // it would after a shortcut, for example "selectAll".
    await page.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] });
    await page.send("Input.dispatchKeyEvent", { type: "keyUp" });
  }

  async pressKey(key: string): Promise<void> {
    // The key goes to whichever window has the focus, not to this one by name. Outside Linux
    // nothing happens.
    if (process.platform === "linux") await runProgram("xdotool", ["key", key]);
  }

  close(): void {
    const { browser, targetId } = this.#setup;
    // Only asks. The window counts as closed once the browser reports its target gone and
    // wasClosed runs.
    browser.send("Target.closeTarget", { targetId }).catch(() => {});
  }

  async reload(): Promise<void> {
    await this.#setup.page.send("Page.reload");
  }

  async setHash(hash: string): Promise<void> {
    // Written as JSON, so that quotes in the hash can't end the string early.
    await this.#evaluate(`location.hash = ${JSON.stringify(hash)}`);
  }

  async bounds(): Promise<Rectangle> {
    const { bounds } = await this.#window();
    const { left = 0, top = 0, width = 0, height = 0 } = bounds;
    return { x: left, y: top, width, height };
  }

  async setBounds({ x, y, width, height }: Partial<Rectangle>): Promise<void> {
    // What is undefined stays out and so stays as it is, while 0 is a real position. A left of
    // 10.6 becomes 11.
    await this.#changeBounds({
      ...(x !== undefined && { left: Math.round(x) }),
      ...(y !== undefined && { top: Math.round(y) }),
      ...(width !== undefined && { width: Math.round(width) }),
      ...(height !== undefined && { height: Math.round(height) }),
    });
  }

  async setBackground(color: string): Promise<void> {
    // Expects "#" and six hex digits: "#1e90ff" gives 30, 144 and 255. An empty string gives
    // white, as missing bytes count as 255.
    const [r = 255, g = 255, b = 255] = Buffer.from(color.slice(1), "hex");
    await this.#setup.page.send("Emulation.setDefaultBackgroundColorOverride", {
      color: { r, g, b },
    });
  }

  async capture(): Promise<PageCapture | null> {
    const { page } = this.#setup;
    const { cssVisualViewport } = await page.send("Page.getLayoutMetrics");
    const ratio = Number(await this.#evaluate("devicePixelRatio"));
    const { clientWidth, clientHeight } = cssVisualViewport;
    // Without an area there is nothing to picture.
    if (clientWidth === 0 || clientHeight === 0) return null;
    // In device pixels: a viewport 800 wide at a ratio of 1.5 gives 1200.
    return {
      width: Math.round(clientWidth * ratio),
      height: Math.round(clientHeight * ratio),
      // Taken when called, not when the sizes were measured, so it shows the page as it is by
      // then. The data is base64 text.
      png: async (scale) => {
        const clip = { x: 0, y: 0, width: clientWidth, height: clientHeight, scale };
        const { data } = await page.send("Page.captureScreenshot", {
          format: "png",
          ...(scale !== 1 && { clip }),
        });
        return data;
      },
    };
  }

  send(channel: string, ...values: readonly unknown[]): void {
    this.#deliver({ channel, values });
  }

  onNavigate(listener: () => void): () => void {
    return added(this.#navigated, listener);
  }

  onPageGone(listener: (gone: PageGone) => void): () => void {
    return added(this.#pageGone, listener);
  }

  onClose(listener: () => void): () => void {
    return added(this.#closed, listener);
  }

  pageWentAway(gone: PageGone): void {
    // A crashed page's contexts count no more, but the window stays open and can load again.
    this.#contexts.clear();
    for (const listener of [...this.#pageGone]) listener(gone);
  }

  wasClosed(): void {
    // Listeners hear of the closing once, however often it is reported.
    if (this.#isClosed) return;
    this.#isClosed = true;
    for (const listener of [...this.#closed]) listener();
  }

  /** A page that has just gone takes nothing more. */
  #deliver(message: FromShell): void {
    this.#evaluate(`${RECEIVER}(${JSON.stringify(message)})`).catch(() => {});
  }

  async #evaluate(expression: string): Promise<unknown> {
    const { result } = await this.#setup.page.send("Runtime.evaluate", {
      expression,
      returnByValue: true,
    });
    return result.value;
  }

  async #window() {
    const { browser, targetId } = this.#setup;
    // Asked anew each time, because the person can move or resize the window; only the id is worth
    // keeping.
    const window = await browser.send("Browser.getWindowForTarget", { targetId });
    this.#windowId = window.windowId;
    return window;
  }

  /**
   * The browser refuses a minimized, maximized or full-screen state together with a position or
   * size, so callers pass one or the other.
   */
  async #changeBounds(bounds: {
    readonly windowState?: WindowState;
    readonly left?: number;
    readonly top?: number;
    readonly width?: number;
    readonly height?: number;
  }): Promise<void> {
    if (this.#windowId === 0) await this.#window();
    const windowId = this.#windowId;
    await this.#setup.browser.send("Browser.setWindowBounds", { windowId, bounds });
  }
}

/**
 * The same function added twice is held once, and one call of the returned function removes it.
 */
function added<Listener>(listeners: Set<Listener>, listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
