/*
 * Carries out a session's browser actions through the extension and answers text, or a stored
 * image for a screenshot. A call enters at `run` and goes to `#act`, which first settles the
 * browser, then marks the tab as used, then acts and reads the page. `ChatTabs` remembers tabs,
 * their last use and element names, which labels and the tab limit draw on. `#shown` remembers
 * which sessions still need their overlay ended, so `endTurn` belongs after the calls of a turn.
 */
import type { ImagePart } from "@velmora/protocol/messages";
import { z } from "zod";
import type { BrowserUse } from "../../agent/tool-services.ts";
import { messageOf } from "../../message-of.ts";
import type { BlobStore } from "../../store/blob-store.ts";
import { type ToolOutput, textOutput } from "../agent-tool.ts";
import { BrowserExtension, type BrowserExtensionDeps } from "./browser-extension.ts";
import type { BrowserInput, BrowserStep } from "./browser-input.ts";
import { ChatTabs } from "./chat-tabs.ts";
import { MAX_TABS } from "./describe-browser.ts";
import { Page, PageImage, Tab } from "./extension-answers.ts";
import { pageText, tabLine } from "./page-text.ts";
import { InputProblem, need, performStep } from "./perform-step.ts";
import { stepLabel } from "./step-label.ts";
import { withRecovery } from "./with-recovery.ts";

const MAX_BATCH_STEPS = 30;
/** After an action the model has to see what changed, not the whole page again. */
const ELEMENTS_AFTER_ACTION = 80;
/**
 * Sent as the upper bound; the model is told the width and height that come back, not this number.
 */
const SCREENSHOT_WIDTH = 1280;

export interface BrowserWorkDeps extends BrowserExtensionDeps {
  /** Only where people may have several browsers. */
  readonly browsers?: BrowserUse["browsers"];
  /**
   * Screenshots are put here, and the tool's output refers to them by hash instead of carrying the
   * bytes.
   */
  readonly blobs: Pick<BlobStore, "put">;
}

/** What the sessions do in people's browsers. */
export class BrowserWork {
  readonly #deps: BrowserWorkDeps;
  readonly #extension: BrowserExtension;
  readonly #tabs = new ChatTabs();
  /** The sessions whose steps the browser has shown since their turn last ended. */
  readonly #shown = new Set<string>();

  constructor(deps: BrowserWorkDeps) {
    this.#deps = deps;
    this.#extension = new BrowserExtension(deps);
  }

  /**
   * A failure becomes output instead of a rejection, so the model can read it and react. Strings
   * are wrapped here; a screenshot's output is finished already.
   */
  async run(sessionId: string, input: BrowserInput): Promise<ToolOutput> {
    try {
      const result = await this.#act(sessionId, input);
      return typeof result === "string" ? textOutput(result) : result;
    } catch (error) {
      return textOutput(failureText(error), true);
    }
  }

  /**
   * Sends nothing for a turn that showed no step in the browser. A waiting session stays in
   * `#shown`, so calls with true, false, false send "waiting", then "done", then nothing.
   */
  async endTurn(sessionId: string, waiting: boolean): Promise<void> {
    if (!this.#shown.has(sessionId)) return;
    // A turn that waits goes on, and ends later.
    if (!waiting) this.#shown.delete(sessionId);
    const state = waiting ? "waiting" : "done";
    await this.#extension.tell(sessionId, "overlay.end", { session: sessionId, state });
  }

  async renamed(sessionId: string): Promise<void> {
    const isShown = this.#tabs.count(sessionId) > 0;
    if (!isShown || !(await this.#extension.hasSessions(sessionId))) return;
    const session = await this.#extension.describe(sessionId);
    await this.#extension.tell(sessionId, "tabs.rename", { session });
  }

  /**
   * The chat's memory is cleared before the first await. `forget` comes last because the messages
   * before it still go through the extension for this session. A session without remembered tabs
   * gets no message.
   */
  async closeTabs(sessionId: string): Promise<void> {
    const tabs = this.#tabs.forgetChat(sessionId);
    this.#shown.delete(sessionId);
    if (tabs) {
      if (await this.#extension.hasSessions(sessionId)) {
        await this.#extension.tell(sessionId, "tabs.closeSession", { session: sessionId });
      } else {
        // A browser that doesn't know sessions can't close them as a group, so each remembered tab
        // is named on its own.
        for (const tab of tabs) await this.#extension.tell(sessionId, "tabs.close", { tab });
      }
    }
    this.#extension.forget(sessionId);
  }

  async #act(sessionId: string, input: BrowserInput): Promise<string | ToolOutput> {
    const { action, tab } = input;
    if (action === "browsers") return this.#listBrowsers(sessionId);
    // Has to come before `#begin`: a change of browser wipes the chat's remembered tabs, and with
    // them a use that was recorded too early.
    const moved = await this.#chooseBrowser(sessionId, input);
    if (moved !== null) return moved;
    if (tab !== undefined && action !== "tabs" && action !== "close") {
      await this.#begin(sessionId, tab, input);
    }
    switch (action) {
      case "open":
        return this.#open(sessionId, input);
      case "read": {
        // The offset becomes a whole number from 0 up: -5 gives 0, and 12.7 gives 12.
        const from = Math.max(0, Math.floor(input.from ?? 0));
        return this.#readAll(sessionId, need(input, "tab").tab, from);
      }
      case "find": {
        const { tab, query } = need(input, "tab", "query");
        return pageText(await this.#extension.ask(sessionId, "page.find", { tab, query }, Page));
      }
      case "screenshot":
        return this.#screenshot(sessionId, need(input, "tab").tab);
      case "tabs":
        return this.#listTabs(sessionId);
      case "close": {
        const { tab } = need(input, "tab");
        await this.#extension.ask(sessionId, "tabs.close", { tab }, z.unknown());
        // Reached only when the browser has answered the close; after a failure the tab still
        // counts towards the limit.
        this.#tabs.forget(sessionId, tab);
        return `Closed tab ${tab}.`;
      }
      case "batch":
        return this.#batch(sessionId, input);
      case "navigate":
      case "back": {
        // These lead to another page, so its text and elements are read in full, unlike after the
        // actions below.
        await performStep(this.#extension, sessionId, { ...input, action });
        return this.#readAll(sessionId, need(input, "tab").tab);
      }
      default: {
        const after = await performStep(this.#extension, sessionId, { ...input, action });
        const done = input.summary ? `${input.summary}: done.` : "Done.";
        return `${done}\n${await this.#readAfter(sessionId, after)}`;
      }
    }
  }

  /**
   * `#begin` has to record the new tab before `#closeOldest` counts. With ten tabs open, the new
   * one makes eleven, and one of the others goes. The new tab is passed along so that it isn't
   * chosen itself.
   */
  async #open(sessionId: string, input: BrowserInput): Promise<string> {
    const { url } = need(input, "url");
    const session = (await this.#extension.hasSessions(sessionId))
      ? { session: await this.#extension.describe(sessionId) }
      : {};
    const params = { url, ...session };
    const { tab } = await this.#extension.ask(sessionId, "tabs.open", params, Tab);
    await this.#begin(sessionId, tab, input);
    const closed = await this.#closeOldest(sessionId, tab);
    const page = await this.#readAll(sessionId, tab);
    return `${await this.#openedIn(sessionId)}${page}${closed}`;
  }

  async #screenshot(sessionId: string, tab: number): Promise<ToolOutput> {
    const params = { tab, maxWidth: SCREENSHOT_WIDTH };
    const shot = await this.#extension.ask(sessionId, "page.screenshot", params, PageImage);
    const mime = "image/jpeg";
    const { sha256 } = await this.#deps.blobs.put(Buffer.from(shot.data, "base64"), mime);
    const image: ImagePart = { type: "image", mime, blob: sha256 };
    const text = `${tabLine(shot)} · ${shot.width}×${shot.height} CSS pixels (x and y of a click are in these).`;
    return { content: [{ type: "text", text }, image] };
  }

  /**
   * Problems with the batch as a whole throw before any step has run: 30 steps pass, 31 don't. A
   * failure within a step becomes a line of the answer instead, so the model still learns which
   * steps were done.
   */
  async #batch(sessionId: string, input: BrowserInput): Promise<string> {
    const { steps = [], tab } = input;
    if (steps.length === 0) throw new InputProblem("batch needs steps.");
    if (steps.length > MAX_BATCH_STEPS) {
      throw new InputProblem(`A batch holds at most ${MAX_BATCH_STEPS} steps: split it.`);
    }
    const lines: string[] = [];
    let after: Tab | null = null;
    for (const [index, given] of steps.entries()) {
      // A step's own tab wins over the call's, which is only the default.
      const step = { ...given, tab: given.tab ?? tab };
      const what = `${index + 1}. ${step.summary || step.action}`;
      try {
        // Inside the try, so that a step without a tab is reported under its number, after the
        // steps already done.
        const own = need(step, "tab").tab;
        // The call's own tab shows the first step already.
        if (index > 0 || own !== tab) await this.#begin(sessionId, own, step);
        after = await performStep(this.#extension, sessionId, step);
        lines.push(`${what}: done.`);
      } catch (error) {
        lines.push(`${what}: FAILED: ${failureText(error)}`);
        // `index` counts from 0 and the answer from 1. If the second of five steps fails, `index`
        // is 1 and `next` is 3: "Steps 3–5 didn't run." After a failed last step, `next` is past
        // the end and the line is left out.
        const next = index + 2;
        if (next <= steps.length) lines.push(`Steps ${next}–${steps.length} didn't run.`);
        break;
      }
    }
    const last = after ?? steps.at(-1)?.tab ?? tab;
    const page = last === undefined ? "" : await this.#readAfter(sessionId, last);
    return page ? [...lines, "", page].join("\n") : lines.join("\n");
  }

  /** A page's text and elements. */
  async #readAll(sessionId: string, tab: number, from = 0): Promise<string> {
    const params = { tab, text: true, elements: true, ...(from > 0 && { from }) };
    const page = await this.#extension.ask(sessionId, "page.read", params, Page);
    // Keeps the elements' names, so that a later step's label can name the element behind its ref.
    this.#tabs.read(sessionId, page);
    return pageText(page, from);
  }

  /** What can be used on a page after something was done there, or at least where that was. */
  async #readAfter(sessionId: string, after: Tab | number): Promise<string> {
    const tab = typeof after === "number" ? after : after.tab;
    const params = { tab, text: false, elements: true, maxElements: ELEMENTS_AFTER_ACTION };
    try {
      const page = await this.#extension.ask(sessionId, "page.read", params, Page);
      this.#tabs.read(sessionId, page);
      return pageText(page);
    } catch {
      // The action is over by now, so a failed read mustn't make it look failed. A `Tab` still
      // says where it happened; a bare number gives an empty string, which `#batch` leaves out.
      return typeof after === "number" ? "" : tabLine(after);
    }
  }

  /** The tab is in use from now on, and shows the person what is done there. */
  async #begin(sessionId: string, tab: number, step: BrowserInput | BrowserStep): Promise<void> {
    const { now = Date.now } = this.#deps;
    // Recorded even for a browser without sessions, because the tab limit needs the times there
    // too.
    this.#tabs.used(sessionId, tab, now());
    if (!(await this.#extension.hasSessions(sessionId))) return;
    this.#shown.add(sessionId);
    const label = this.#labelOf(sessionId, tab, step);
    const session = await this.#extension.describe(sessionId);
    // Nobody waits for it: the action itself may come first.
    void this.#extension.tell(sessionId, "overlay.step", { session, tab, step: label });
  }

  /**
   * A batch is announced by its first step, which is why `#batch` doesn't announce that step
   * again. For a batch on tab 5 whose first step has ref 12 and no tab, the name is looked up
   * under tab 5, ref 12.
   */
  #labelOf(sessionId: string, tab: number, given: BrowserInput | BrowserStep): string {
    const first = "steps" in given && given.action === "batch" ? given.steps?.[0] : undefined;
    const step = first ?? given;
    const { ref } = step;
    const place = first?.tab ?? tab;
    const element = ref === undefined ? undefined : this.#tabs.elementName(sessionId, place, ref);
    return stepLabel(step, element);
  }

  /** Answers the browser's tabs of this chat, or null when it can't tell them from others. */
  async #openTabs(sessionId: string): Promise<readonly Tab[] | null> {
    if (!(await this.#extension.hasSessions(sessionId))) return null;
    const params = { session: sessionId };
    const { tabs } = await this.#extension.ask(sessionId, "tabs.list", params, Tabs);
    this.#tabs.listed(sessionId, tabs);
    return tabs;
  }

  async #listTabs(sessionId: string): Promise<string> {
    const own = await this.#openTabs(sessionId).catch(() => null);
    if (own) {
      return own.length > 0
        ? ["This chat's tabs:", ...own.map(tabLine)].join("\n")
        : "This chat has no tabs open: open one.";
    }
    // Asked without a session, so the answer isn't narrowed to this chat. A failure here reaches
    // `run`.
    const { tabs } = await this.#extension.ask(sessionId, "tabs.list", {}, Tabs);
    return tabs.length > 0
      ? tabs.map(tabLine).join("\n")
      : "No tabs of Velmora’s are open: open one.";
  }

  /** Closes what a chat has open beyond its limit, and answers a note about it. */
  async #closeOldest(sessionId: string, newTab: number): Promise<string> {
    if (this.#tabs.count(sessionId) <= MAX_TABS) return "";
    // The memory may still hold tabs that have since been closed. If it counts eleven and the
    // browser lists nine, nothing needs closing. When the list can't be had, the memory decides.
    await this.#openTabs(sessionId).catch(() => null);
    const closed: number[] = [];
    for (const tab of this.#tabs.beyond(MAX_TABS, sessionId, newTab)) {
      if (await this.#extension.tell(sessionId, "tabs.close", { tab })) closed.push(tab);
      this.#tabs.forget(sessionId, tab);
    }
    if (closed.length === 0) return "";
    const tabs = `${closed.length > 1 ? "tabs" : "tab"} ${closed.join(", ")}`;
    return `\n(Closed ${tabs}, used longest ago: a chat keeps at most ${MAX_TABS} tabs open.)`;
  }

  /** Goes over to the browser that the person asked for. Answers a sentence if that is all for now. */
  async #chooseBrowser(sessionId: string, input: BrowserInput): Promise<string | null> {
    const { browsers } = this.#deps;
    if (!input.browser || !browsers) return null;
    const { name, changed } = await browsers.choose(sessionId, input.browser);
    if (!changed) return null;
    // Tab numbers and refs belong to one browser. Kept after a change, they would count tabs of
    // the old browser and name the wrong elements.
    this.#tabs.forgetChat(sessionId);
    this.#extension.forget(sessionId);
    // A batch may name tabs in its steps alone, so those are looked at too.
    const namesTab = [input, ...(input.steps ?? [])].some(({ tab }) => tab !== undefined);
    // `open` and `tabs` don't depend on a tab number from before, so they go ahead in the new
    // browser. Any other action that names a tab stops here with the sentence below.
    if (!namesTab || input.action === "open" || input.action === "tabs") return null;
    return `Now working in ${name}. Its tabs are its own: open a page there (or list tabs) first.`;
  }

  async #listBrowsers(sessionId: string): Promise<string> {
    const online = (await this.#deps.browsers?.list(sessionId)) ?? [];
    if (online.length === 0) return "None of the person’s browsers is connected.";
    const lines = online.map(({ name, via, own, current }) => {
      const where = own ? ", on the device they write from" : "";
      return `- ${JSON.stringify(name)} (${via}${where})${current ? ": this chat works in it" : ""}`;
    });
    return ["The person’s browsers online:", ...lines].join("\n");
  }

  /** Tells people with several browsers where a page opened. */
  async #openedIn(sessionId: string): Promise<string> {
    // The page is open by now, so a failed listing costs only this note, not the whole answer.
    const online = (await this.#deps.browsers?.list(sessionId).catch(() => [])) ?? [];
    const current = online.find((browser) => browser.current);
    if (online.length < 2 || !current) return "";
    return `(Opened in ${JSON.stringify(current.name)}, one of the person’s ${online.length} browsers online: \`browsers\` lists them, \`browser\` picks another.)\n`;
  }
}

const Tabs = z.object({ tabs: z.array(Tab) });

/**
 * An `InputProblem` already tells the model what to change, so its message stays as it is; other
 * errors go through `withRecovery`.
 */
function failureText(error: unknown): string {
  const message = messageOf(error);
  return error instanceof InputProblem ? message : withRecovery(message);
}
