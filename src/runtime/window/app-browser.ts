/*
 * Turns the events and commands of one browser process into windows of the app. An opening asks
 * for a page at the beginning address. The attach event recognizes that page, wraps it in a
 * BrowserWindow and settles the shared promise, and then the waiting opening loads the real
 * address. The constructor subscribes first, and prepare must follow before a window opens, since
 * it turns on the events that all this rests on. Later events find their window by target id.
 */
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import type { FromShell } from "../../bridge/line-messages.ts";
import type { AppWindow } from "../app-window.ts";
import { displays, graphicsDevices } from "../browser/browser-facts.ts";
import type { BrowserProcess } from "../browser/browser-process.ts";
import type { Events } from "../browser/devtools.ts";
import type { Display } from "../displays.ts";
import type { GraphicsDevice } from "../graphics-devices.ts";
import { beginning } from "./beginning.ts";
import { BrowserWindow } from "./browser-window.ts";

export interface AppBrowserOptions {
  readonly process: BrowserProcess;
  readonly hasDisplay: boolean;
  readonly origin: string;
  /** Runs before each page. */
  readonly script: Promise<string>;
  /**
   * What PagePolicy answers when the proxy asks for a password.
   */
  readonly credentials: { readonly username: string; readonly password: string };
  readonly received: (window: AppWindow, text: string, reply: (message: FromShell) => void) => void;
  readonly openOutside: (url: string) => void;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** The browser that shows the app's windows, and nothing else. */
export class AppBrowser {
  readonly #options: AppBrowserOptions;
  readonly #windows = new Map<string, BrowserWindow>();
  /**
   * Openings share the one promise in #next, so they all run under one key. Two at once would wait
   * for the same window.
   */
  readonly #openings = new KeyedQueue<"opening">();
  /** The next window to come. The first one comes with the browser itself. */
  #next = Promise.withResolvers<BrowserWindow>();
  /**
   * Starts false without a display: then even the first opening has to create its own target.
   */
  #isFirst: boolean;

  constructor(options: AppBrowserOptions) {
    this.#options = options;
    this.#isFirst = options.hasDisplay;
    const { browser } = options.process.devtools;
    browser.on("Target.attachedToTarget", (event) => void this.#attached(event));
    browser.on("Target.targetDestroyed", ({ targetId }) => this.#closed(targetId));
    browser.on("Target.targetCrashed", ({ targetId, status, errorCode }) => {
      this.#windows.get(targetId)?.pageWentAway({ reason: status, exitCode: errorCode });
    });
    // Fails an opening that waits, instead of leaving it to its timer. The empty catch is for when
    // nobody waits: the rejection would otherwise count as unhandled.
    void options.process.ended.then(() => {
      this.#next.promise.catch(() => {});
      this.#next.reject(new Error("The browser ended."));
      for (const targetId of [...this.#windows.keys()]) this.#closed(targetId);
    });
  }

  /** Before the first window opens. */
  async prepare(): Promise<void> {
    const { browser } = this.#options.process.devtools;
    const { origin } = this.#options;
    // Auto-attach holds each new target before it runs anything, so a window gets its bridge in
    // time. Whatever attaches must therefore be let go or closed in #attached.
    await Promise.all([
      browser.send("Target.setDiscoverTargets", { discover: true }),
      // Nobody gets anything, except the app's own pages what they need.
      browser.send("Browser.grantPermissions", { permissions: [] }),
      browser.send("Browser.grantPermissions", {
        origin,
        permissions: ["audioCapture", "notifications", "clipboardSanitizedWrite"],
      }),
      browser.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
      }),
    ]);
  }

  /** How the browser ended, once it has. */
  get ended(): BrowserProcess["ended"] {
    return this.#options.process.ended;
  }

  async version(): Promise<string> {
    const { product } = await this.#options.process.devtools.browser.send("Browser.getVersion");
    // "Chrome/1.2.3" gives "1.2.3"; a product without a slash gives an empty string.
    return product.split("/")[1] ?? "";
  }

  graphics(): Promise<readonly GraphicsDevice[]> {
    return graphicsDevices(this.#options.process.devtools.browser);
  }

  async displays(): Promise<readonly Display[]> {
    // The window that has been open longest answers for all. Without one there is no page to ask.
    const [window] = this.#windows.values();
    return window ? await displays(window.page) : [];
  }

  async close(): Promise<void> {
    await this.#options.process.close();
  }

  open(address: string, size: Size): Promise<AppWindow> {
    return this.#openings.run("opening", async () => {
      if (!this.#isFirst) await this.#ask(size);
      this.#isFirst = false;
      const late = setTimeout(() => {
        this.#next.reject(new Error("The browser opened no window."));
      }, LONGEST_OPENING_MS);
      try {
        // With a display, the first window may have come before this call; then the promise is
        // settled already.
        const window = await this.#next.promise;
        if (this.#options.hasDisplay) await window.setBounds(size);
        window.load(address);
        return window;
      } finally {
        clearTimeout(late);
        // Also after a failure: a settled promise would give the next opening the same window or
        // error again.
        this.#next = Promise.withResolvers();
      }
    });
  }

  async #ask({ width, height }: Size): Promise<void> {
    const { process, hasDisplay, origin } = this.#options;
    const url = beginning(origin);
    if (hasDisplay) {
      process.openWindow(url);
      return;
    }
    // For a size of 1000 by 700 this asks for 1000 by 787, which leaves the page its 700.
    await process.devtools.browser.send("Target.createTarget", {
      url,
      newWindow: true,
      width,
      height: height + HEADLESS_FRAME_HEIGHT,
    });
  }

  async #attached({ sessionId, targetInfo }: Events["Target.attachedToTarget"]): Promise<void> {
    const { process, script, ...rest } = this.#options;
    const { browser } = process.devtools;
    const page = process.devtools.session(sessionId);
    const { targetId, type, url } = targetInfo;
    if (type !== "page") {
      // Workers and the like are held at their start too, and would hang if nobody let them go.
      await page.send("Runtime.runIfWaitingForDebugger").catch(() => {});
      return;
    }
    if (url !== beginning(rest.origin)) {
      // Opened by a page or by the browser itself, neither of which the app wants.
      await browser.send("Target.closeTarget", { targetId }).catch(() => {});
      return;
    }
    // Kept before anything is awaited, because #next may belong to another opening by the time the
    // script is ready.
    const next = this.#next;
    try {
      const window = new BrowserWindow({ ...rest, script: await script, browser, page, targetId });
      // Known before it is prepared, so that a crash or a closing meanwhile still reaches it.
      this.#windows.set(targetId, window);
      await window.prepare();
      next.resolve(window);
    } catch (error) {
      next.reject(error);
    }
  }

  #closed(targetId: string): void {
    const window = this.#windows.get(targetId);
    this.#windows.delete(targetId);
    window?.wasClosed();
  }
}

/**
 * Counts from an opening's turn in the queue, and includes the wait for the page's script.
 */
const LONGEST_OPENING_MS = 20_000;
/** A window without a display counts the frame that nobody sees. */
const HEADLESS_FRAME_HEIGHT = 87;
