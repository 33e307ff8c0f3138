/*
 * Opens a prepared conversation in a real browser and measures how its length weighs on typing,
 * loading, streaming and scrolling. `withConversation` builds the backend, the data and the page,
 * then runs one piece of work several times on that page; `compare` does this for a long and a
 * short conversation and divides. The times come from the browser's own counters or from a script
 * placed in the page, so waiting on the test's side does not count.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openDatabase } from "@velmora/core/store/open-database";
import { APP } from "@velmora/protocol/app";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import type { CDPSession, Page } from "playwright-core";
import { startBrowser } from "../test/stand/browser.ts";
import { writeTalk } from "../test/stand/data/talk.ts";
import { openWindow } from "../test/stand/open-window.ts";
import { type Stand, startStand } from "../test/stand/stand.ts";
import type { Figure } from "./figure.ts";

const LONG = 2_000;
const SHORT = 20;
const RUNS = 5;
const KEYS = 40;
const PIECES = 100;

/** How a window keeps up with a long conversation, each next to the same in a short one. */
export const figures: readonly Figure[] = [
  {
    name: "conversation: a key typed beside 2,000 messages",
    unit: "ms",
    aim: 1.5,
    better: "lower",
    measure: () => compare(0, typeKeys),
  },
  {
    name: "conversation: until 2,000 messages that arrived are drawn",
    unit: "ms",
    aim: 1.5,
    better: "lower",
    // The short side needs some messages: `drawn` waits for a turn to appear, which an empty
    // conversation never shows.
    measure: () => compare(SHORT, drawAgain),
  },
  {
    name: "conversation: script for each streamed piece after 2,000 messages",
    unit: "ms",
    aim: 1.5,
    better: "lower",
    measure: () => compare(SHORT, streamReply),
  },
  {
    name: "conversation: frames dropped while scrolling 2,000 messages",
    unit: "%",
    better: "lower",
    // Needs no second conversation, since `scroll` already takes off what the same page drops at
    // rest.
    measure: async () => ({ value: await withConversation(LONG, (_tab, page) => scroll(page)) }),
  },
];

/**
 * Answers a cost, of which `withConversation` keeps the smallest.
 */
type Work = (tab: CDPSession, page: Page, id: string, at: Stand) => Promise<number>;

async function compare(bareLength: number, work: Work) {
  const value = await withConversation(LONG, work);
  // The short side starts only after the long one is closed. 3 ms against 2 ms gives 1.5, just the
  // aim.
  return { value, ratio: value / (await withConversation(bareLength, work)) };
}

/** The least of several runs: other work on the computer only ever adds time. */
async function withConversation(length: number, work: Work): Promise<number> {
  const dataDir = mkdtempSync(join(tmpdir(), "velmora-bench-"));
  const [at, browser] = await Promise.all([
    startStand({ past: "none", platform: { dataDir } }),
    startBrowser(),
  ]);
  try {
    const window = openWindow(at.backend, { token: at.signIn() });
    const model = "local/gpt-oss-120b";
    const { id } = await window.call("sessions.create", { mode: "chat", model });
    // The messages go straight into the database file of the running backend, in one transaction.
    // The connection is closed before the page asks for the conversation.
    const database = openDatabase(join(dataDir, "velmora.db"));
    database.transaction(() => writeTalk(database, id, length));
    database.close();

    const context = await browser.newContext({
      viewport: { width: 1280, height: 800 },
      // The page may not evaluate text, which is how Playwright waits for something in it.
      bypassCSP: true,
    });
    // Signs the page in, so it has to be there before `goto`.
    await context.addCookies([{ name: APP.cookie, value: at.signIn(), url: at.origin }]);
    // An init script runs before the page's own scripts, so the page already opens its connection
    // with the replaced `WebSocket`. It runs again on every reload.
    await context.addInitScript({ content: noteDrawing });
    const page = await context.newPage();
    const tab = await context.newCDPSession(page);
    // Without this, `Performance.getMetrics` has no counters to report.
    await tab.send("Performance.enable");
    await page.goto(`${at.origin}/#/chat/${id}`);
    // With no messages there is no turn to wait for, and this would run into its timeout.
    if (length > 0) await drawn(page);
    await page.getByRole("textbox", { name: "Message" }).waitFor();
    let best = Number.POSITIVE_INFINITY;
    // The runs share one page, so each leaves its traces to the next: in `streamReply` the
    // conversation grows by a question and an answer every time.
    for (let run = 0; run < RUNS; run++) best = Math.min(best, await work(tab, page, id, at));
    return best;
  } finally {
    await browser.close();
    await at.close();
    // Comes after the browser and the backend are closed, as both may hold files open; removal is
    // tried again if something is still busy.
    rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** What the page's main thread was busy with so far, in milliseconds. */
async function busy(tab: CDPSession, metric: "TaskDuration" | "ScriptDuration"): Promise<number> {
  const { metrics } = await tab.send("Performance.getMetrics");
  // Running totals in seconds, so callers subtract two readings. A metric that is not listed
  // counts as 0.
  return (metrics.find(({ name }) => name === metric)?.value ?? 0) * 1000;
}

async function typeKeys(tab: CDPSession, page: Page): Promise<number> {
  // Empties what the last run typed and puts the focus in the box, which `keyboard.press` depends
  // on. It comes before the first reading and so costs nothing.
  await page.getByRole("textbox", { name: "Message" }).fill("");
  const before = await busy(tab, "TaskDuration");
  for (let key = 0; key < KEYS; key++) await page.keyboard.press("x");
  // 120 ms of work for 40 keys are 3 ms a key.
  return ((await busy(tab, "TaskDuration")) - before) / KEYS;
}

/** Runs in the page: notes how long it took from a conversation's arrival to its turns. */
const noteDrawing = `
  let arrivedAt;
  const Native = WebSocket;
  WebSocket = class extends Native {
    constructor(...args) {
      super(...args);
      this.addEventListener("message", ({ data }) => {
        if (typeof data === "string" && data.includes('"outbox":')) arrivedAt = performance.now();
      });
    }
  };
  const look = () => {
    if (arrivedAt === undefined || !document.querySelector("[data-transcript-turns] p"))
      return requestAnimationFrame(look);
    requestAnimationFrame(() => (window.drawnAfter = performance.now() - arrivedAt));
  };
  look();`;

/** Asked rarely: looking for something in a long page is work for it too. */
async function drawn(page: Page): Promise<number> {
  // The page computes the time itself, so asking only every 100 ms delays the answer without
  // changing it.
  const after = await page.waitForFunction("window.drawnAfter", null, { polling: 100 });
  return Number(await after.jsonValue());
}

async function drawAgain(_tab: CDPSession, page: Page): Promise<number> {
  // A reload also throws away the old `window.drawnAfter`, so `drawn` cannot pick up the previous
  // run's time.
  await page.reload();
  return drawn(page);
}

async function streamReply(tab: CDPSession, _page: Page, id: string, at: Stand): Promise<number> {
  // With a wait of 30 ms after each, the 100 pieces take at least 3 seconds. The waits do not
  // count, because only time spent in script is read.
  const pieces = Array.from({ length: PIECES }, () => [{ text: "and so on, " }, { wait: 30 }]);
  at.models.rules.replace([...quietSideRequests, { reply: pieces.flat() }]);
  // A second connection sends the message, so the page just receives and its script time holds no
  // typing or sending.
  const window = openWindow(at.backend, { token: at.signIn() });
  await window.call("sessions.subscribe", { id });
  const ended = new Promise<void>((resolve) => {
    window.on("session.event", ({ event }) => {
      if (event.type === "status" && event.status === "idle") resolve();
    });
  });
  const before = await busy(tab, "ScriptDuration");
  await window.call("chat.send", { sessionId: id, parts: [{ type: "text", text: "Go on" }] });
  await ended;
  const spent = (await busy(tab, "ScriptDuration")) - before;
  // Closed after each run, so that connections and listeners do not pile up over the runs.
  window.close();
  return spent / PIECES;
}

/** The share of frames that came too late while the page scrolled up, beyond those of a page at rest. */
async function scroll(page: Page): Promise<number> {
  // A frame is expected every 1000 / 60 ms, so one that takes 50 ms counts as 2 late ones. With 30
  // late beside the 120 seen, the share is 100 * 30 / 150 = 20 %; if the page at rest drops 5 %,
  // 15 remain. The result never goes below 0.
  return page.evaluate(`(async () => {
    const column = document.querySelector("[data-transcript-turns]").closest(".overflow-y-auto");
    const frame = () => new Promise(requestAnimationFrame);
    const dropped = async (step) => {
      const frames = 120;
      let last = await frame();
      let late = 0;
      for (let count = 0; count < frames; count++) {
        column.scrollBy({ top: step, behavior: "instant" });
        const now = await frame();
        late += Math.max(0, Math.round((now - last) / (1000 / 60)) - 1);
        last = now;
      }
      return (100 * late) / (frames + late);
    };
    const atRest = await dropped(0);
    return Math.max(0, (await dropped(-60)) - atRest);
  })()`);
}
