/*
 * Tests the browser tool against a scripted extension that keeps its tabs in memory and logs what
 * it is asked. `start` wires a new browser and a counting clock into a tool, `run` sends one input
 * through `trialCall`, and the tests compare the reply with the logged calls. Tabs, log and clock
 * last for a whole test, so its steps depend on their order. The log is emptied by `takeAsked`,
 * while `steps` only looks at it.
 */
import { expect, test } from "vitest";
import { num, rec, str } from "../../loose-values.ts";
import { trialCall } from "../trial-call.ts";
import { browserConnected } from "./browser-extension.ts";
import { type BrowserToolDeps, createBrowserTool } from "./browser-tool.ts";

interface Asked {
  readonly method: string;
  readonly params: Readonly<Record<string, unknown>>;
}

/** The person's browser with its extension, which knows only the tabs that are open. */
class ScriptedBrowser {
  /**
   * In the order of the calls. A call that then fails is logged as well.
   */
  readonly asked: Asked[] = [];
  /**
   * The address of each open tab by its number. Tests also set tabs here directly, for those that
   * the chat didn't open itself.
   */
  readonly tabs = new Map<number, string>();
  readonly shared = new Set<number>();
  /**
   * Recent enough for sessions; the test with "0.1.9" shows an extension that doesn't know them.
   */
  version = "0.2.0";
  /**
   * Added to the answers of reads and finds. The two spaces in the name are deliberate: the page's
   * listing keeps them, while the label of a step shows one.
   */
  page: Readonly<Record<string, unknown>> = {
    elements: [{ ref: 1, role: "button", name: "Send  it", visible: true }],
  };
  /** Fails whatever the method does. */
  readonly broken = new Map<string, string>();

  /**
   * An arrow function in a field, so that it keeps its `this` when it is handed over as a bare
   * `browser.call`.
   */
  readonly call: BrowserToolDeps["call"] = async (_sessionId, method, params) => {
    this.asked.push({ method, params });
    const failure = this.broken.get(method);
    // Comes before any effect, so a method that is set to fail leaves the tabs as they were.
    if (failure) throw new Error(failure);
    const [kind] = method.split(".");
    if (method === "status") return { connected: true, extensionVersion: this.version };
    if (method === "tabs.list") return { tabs: [...this.tabs.keys()].map((tab) => this.#tab(tab)) };
    if (method === "tabs.open") {
      // Follows from how many tabs are open: the first gets 1, and with one set beforehand the
      // next gets 2.
      const tab = this.tabs.size + 1;
      this.tabs.set(tab, str(params.url) ?? "");
      return this.#tab(tab);
    }
    // Answered before the check of the tab below, because calls such as `tabs.rename` and
    // `overlay.end` name a session and no tab.
    if (kind === "overlay" || method === "tabs.rename") return null;
    if (method === "tabs.closeSession") return this.tabs.clear();
    // A missing tab becomes 0, a number that no tab here has, so it fails like a closed one.
    const tab = num(params.tab) ?? 0;
    if (!this.tabs.has(tab)) throw new Error(`No tab with id: ${tab}.`);
    if (method === "tabs.close") return this.tabs.delete(tab);
    if (method === "page.navigate") this.tabs.set(tab, str(params.url) ?? "");
    // The picture is the word "jpeg" in base64. The blob store in `start` uses the decoded bytes
    // as the hash, so a test can recognise them in the output.
    if (method === "page.screenshot") {
      return {
        ...this.#tab(tab),
        data: Buffer.from("jpeg").toString("base64"),
        width: 800,
        height: 600,
      };
    }
    // Other methods answer with the tab alone. Spreading `false` adds nothing.
    return { ...this.#tab(tab), ...(/read|find/.test(method) && this.page) };
  };

  #tab(tab: number) {
    // The key is left out for other tabs instead of being false.
    const shared = this.shared.has(tab) ? { shared: true } : {};
    return { tab, title: "", url: this.tabs.get(tab), ...shared };
  }

  /** What it was asked since the last look, without what only shows the steps. */
  takeAsked(): Asked[] {
    // `splice(0)` empties the log and returns what it held, so the next look sees only later
    // calls.
    const asked = this.asked.splice(0);
    return asked.filter(({ method }) => method !== "status" && !method.startsWith("overlay."));
  }

  /**
   * The labels shown to the person, in order. The empty array drops calls that aren't steps.
   */
  steps(): unknown[] {
    return this.asked.flatMap(({ method, params }) =>
      method === "overlay.step" ? params.step : [],
    );
  }
}

/**
 * `more` is spread last, so a test can replace any of the defaults.
 */
function start(more: Partial<BrowserToolDeps> = {}) {
  const browser = new ScriptedBrowser();
  let time = 0;
  const tool = createBrowserTool({
    call: browser.call,
    blobs: { put: async (bytes, mime) => ({ sha256: String(bytes), size: bytes.length, mime }) },
    title: async () => "Flights",
    // Moves on by one with each reading, so no two uses of a tab fall on the same time and "used
    // longest ago" has one answer.
    now: () => ++time,
    ...more,
  });
  const run = (input: unknown) => trialCall([tool], "Browser", input);
  // `pass` lets time go by without waiting, for what expires.
  return { browser, tool, run, pass: (ms: number) => (time += ms) };
}

/**
 * What is asked for when the model reads a page, against the shorter look after a step: no text,
 * and at most 80 elements.
 */
const READ = { text: true, elements: true };
const LOOK = { text: false, elements: true, maxElements: 80 };
/**
 * The id is the one that `trialCall` gives a call when the test names none.
 */
const SESSION = { id: "session", title: "Flights" };
/**
 * Begins after the tab's number, which the tests put in front. An empty title is shown as
 * "(untitled)".
 */
const PAGE = '· (untitled) · http://a/\nElements (1):\n[1] button "Send  it"';

test("each action does its part in the chat’s own tab, and shows the page after it", async () => {
  const { browser, run } = start();
  expect((await run({ action: "open", url: "http://a/" })).text).toBe(`Tab 1 ${PAGE}`);
  expect(browser.takeAsked()).toEqual([
    { method: "tabs.open", params: { url: "http://a/", session: SESSION } },
    { method: "page.read", params: { tab: 1, ...READ } },
  ]);

  const tab = 1;
  // The empty text and the scroll by 0 check that such values are sent on and not taken for
  // missing. An `x` without `y` is dropped. The summary only leads the reply and isn't sent to the
  // browser.
  const cases: [input: object, method: string, params: object, text: string][] = [
    [{ action: "click", ref: 1, summary: "Sends it" }, "click", { ref: 1 }, "Sends it: done."],
    [{ action: "click", x: 4, y: 5, count: 2 }, "click", { x: 4, y: 5, count: 2 }, "Done."],
    [{ action: "type", text: "", x: 4 }, "type", { text: "" }, "Done."],
    [
      { action: "type", ref: 1, text: "Hi", replace: true, submit: true },
      "type",
      { ref: 1, text: "Hi", replace: true, submit: true },
      "Done.",
    ],
    [{ action: "key", keys: ["Enter"] }, "key", { keys: ["Enter"] }, "Done."],
    [{ action: "scroll", dy: 0 }, "scroll", { dy: 0 }, "Done."],
    [{ action: "select", ref: 1, option: "a" }, "select", { ref: 1, option: "a" }, "Done."],
  ];
  for (const [input, method, params, text] of cases) {
    expect((await run({ tab, ...input })).text).toBe(`${text}\nTab 1 ${PAGE}`);
    // Exactly two calls for each action: the step itself, then the look at the page.
    expect(browser.takeAsked()).toEqual([
      { method: `page.${method}`, params: { tab, ...params } },
      { method: "page.read", params: { tab, ...LOOK } },
    ]);
  }

  // If only the look fails, the step still counts as done. The line about the tab then comes from
  // the step's own answer, without elements.
  browser.broken.set("page.read", "Busy.");
  expect((await run({ tab, action: "key", keys: ["a"] })).text).toBe(
    "Done.\nTab 1 · (untitled) · http://a/",
  );
  const shot = await run({ tab, action: "screenshot" });
  expect(shot.text).toContain("· 800×600 CSS pixels (x and y of a click are in these).");
  expect(shot.content[1]).toEqual({ type: "image", mime: "image/jpeg", blob: "jpeg" });
  expect((await run({ tab, action: "close" })).text).toBe("Closed tab 1.");
  expect((await run({ action: "tabs" })).text).toBe("This chat has no tabs open: open one.");
});

test("a long page comes in parts", async () => {
  const { browser, run } = start();
  browser.tabs.set(1, "http://a/");
  // Three characters out of nine. Read from character 2, they end at 5, which is where the model
  // is told to go on.
  browser.page = { elements: [], text: "abc", truncated: true, textLength: 9 };
  // The fraction is cut to 2 before the browser is asked.
  const { text } = await run({ action: "read", tab: 1, from: 2.7 });
  expect(browser.takeAsked()).toMatchObject([{ params: { tab: 1, from: 2 } }]);
  // The range is told before the text and again after it.
  expect(text).toBe(
    [
      "Tab 1 · (untitled) · http://a/",
      "No usable elements.",
      "",
      "Text, from character 2 (characters 2–5 of 9; the rest of the page is not shown yet, so what you look for may be further on: read with from 5):",
      "abc",
      "…(characters 2–5 of 9: read with from 5 for the next part)",
    ].join("\n"),
  );
  browser.page = { text: "abc" };
  // A negative start is left out, so the call is the same as a plain read, and an unshortened text
  // gets no range.
  expect((await run({ action: "read", tab: 1, from: -5 })).text).toMatch(/\n\nText:\nabc$/);
  expect(browser.takeAsked()[0]?.params).toEqual({ tab: 1, ...READ });
  // The empty value is still shown, as `= ""`, since an empty field is worth knowing about; the
  // missing name is simply left out.
  const link = { ref: 2, role: "link", value: "", href: "/x", disabled: true, visible: false };
  browser.page = { elements: [link] };
  expect((await run({ action: "find", tab: 1, query: "x" })).text).toMatch(
    /\n\[2\] link = "" → \/x \(disabled\) \(off screen\)$/,
  );
});

test("a batch stops at the first step that fails", async () => {
  const { browser, run } = start();
  browser.tabs.set(1, "http://a/").set(2, "http://b/");
  // The second step names its own tab, and the others take tab 1 from the call. The third has no
  // text, so it fails and the last two never run.
  const steps = [
    { action: "click", ref: 1, summary: "Opens the form" },
    { action: "scroll", dy: 9, tab: 2 },
    { action: "type", ref: 1 },
    { action: "back" },
    { action: "back" },
  ];
  const { text, isError } = await run({ action: "batch", tab: 1, steps });
  // The page shown is tab 2, that of the last step that was done. The output isn't marked as an
  // error although a step failed, because the steps before it took effect.
  expect([text.split("\n").slice(0, 6), isError]).toEqual([
    [
      "1. Opens the form: done.",
      "2. scroll: done.",
      "3. type: FAILED: type needs text.",
      "Steps 4–5 didn't run.",
      "",
      "Tab 2 · (untitled) · http://b/",
    ],
    undefined,
  ]);
  // Neither the step nor the call names a tab, so there is no page to show either.
  expect((await run({ action: "batch", steps: [{ action: "back" }] })).text).toBe(
    "1. back: FAILED: back needs tab.",
  );
  // One step more than a batch may hold.
  const many = Array.from({ length: 31 }, () => steps[0]);
  expect((await run({ action: "batch", tab: 1, steps: many })).text).toBe(
    "A batch holds at most 30 steps: split it.",
  );
  expect((await run({ action: "batch", tab: 1 })).text).toBe("batch needs steps.");
});

// The second column is the message with which `page.back` fails, and empty if nothing is made to
// fail. The third is the whole reply if it is a string, and a part of it if it is a pattern.
test.each([
  [{ action: "navigate" }, "", "navigate needs tab and url."],
  [{ action: "navigate", tab: 1 }, "", "navigate needs url."],
  [{ action: "read", tab: 7 }, "", /^No tab with id: 7\.\nThis tab stopped taking input\./],
  [{ action: "back", tab: 1 }, "net::ERR_NAME_NOT_RESOLVED", /\nPages sometimes fail to load once/],
  [{ action: "back", tab: 1 }, "Element not found", /\nOne failed step doesn't end the task/],
])("a failure of %j says how to go on", async (input, failure, text) => {
  const { browser, run } = start();
  browser.tabs.set(1, "http://a/");
  if (failure) browser.broken.set("page.back", failure);
  const output = await run(input);
  expect(output.isError).toBe(true);
  expect(output.text).toEqual(typeof text === "string" ? text : expect.stringMatching(text));
});

test("a chat keeps ten tabs of its own, and never loses the person’s", async () => {
  const { browser, run } = start();
  // Tab 1 is the person's own, shared with the chat. It must not count towards the ten or be
  // closed to make room.
  browser.tabs.set(1, "http://mine/");
  browser.shared.add(1);
  await run({ action: "read", tab: 1 });
  // Opens tabs 2 to 11, which are the ten that the chat may have.
  for (let opened = 0; opened < 10; opened++) await run({ action: "open", url: "http://a/" });
  // Makes tab 2 the latest used, so tab 3 is now the one used longest ago.
  await run({ action: "read", tab: 2 });
  expect(browser.tabs.size).toBe(11);
  const { text } = await run({ action: "open", url: "http://a/" });
  expect(text).toMatch(
    /\n\(Closed tab 3, used longest ago: a chat keeps at most 10 tabs open\.\)$/,
  );
  // The twelfth tab came and tab 3 went, which leaves eleven: ten of the chat and the person's
  // one.
  expect([browser.tabs.size, browser.tabs.has(1)]).toEqual([11, true]);
  expect((await run({ action: "tabs" })).text).toMatch(
    /^This chat's tabs:\nTab 1 .* · the person’s own tab, shared with this chat\nTab 2 /,
  );
});

test("the person sees each step on the page, until the turn ends", async () => {
  const { browser, tool, run } = start();
  // Nothing has been shown yet, so there is nothing to end and the browser isn't asked at all.
  await tool.endTurn("session", false);
  expect(browser.asked).toEqual([]);
  // An address with a search in it is labelled by the query, decoded and with its double space
  // made single.
  await run({ action: "open", url: "https://www.a.test/search?q=cheap%20%20flights" });
  // 43 characters, too long for a label. Typed text is cut, here just before the space, so none is
  // left in front of the ellipsis; a path of this length is dropped and only the host remains.
  const long = `${"x".repeat(38)} more`;
  // Element 1 is known from the page, so its name is in the label; element 9 isn't, so the label
  // does without. A batch has no label of its own, only those of its steps.
  const inputs: [input: object, label: string][] = [
    [{ action: "navigate", url: "https://www.a.test/b/" }, "Opening a.test/b…"],
    [{ action: "navigate", url: `https://a.test/${long}` }, "Opening a.test…"],
    [{ action: "read" }, "Reading page…"],
    [{ action: "read", from: 9 }, "Reading further…"],
    [{ action: "click", ref: 1 }, "Clicking “Send it”…"],
    [{ action: "click", ref: 9 }, "Clicking…"],
    [{ action: "type", text: long }, `Typing “${"x".repeat(38)}…”…`],
    [{ action: "key", keys: ["Meta", "a"] }, "Pressing Meta+a…"],
    [{ action: "scroll", dy: -1 }, "Scrolling up…"],
    [{ action: "batch", steps: [{ action: "click", ref: 1 }] }, "Clicking “Send it”…"],
  ];
  for (const [input] of inputs) await run({ tab: 1, ...input });
  const labels = inputs.map(([, label]) => label);
  expect(browser.steps()).toEqual(["Searching for “cheap flights”…", ...labels]);
  // Empties the array in place, as the browser keeps writing to the same one.
  browser.asked.length = 0;
  // The flag decides between "waiting" and "done". A turn that waits can still be ended, but one
  // that is done isn't reported twice, and neither are tabs that are already closed.
  await tool.endTurn("session", true);
  await tool.endTurn("session", false);
  await tool.endTurn("session", false);
  await tool.renamed("session");
  await tool.closeTabs("session");
  await tool.closeTabs("session");
  expect(browser.asked).toEqual([
    { method: "overlay.end", params: { session: "session", state: "waiting" } },
    { method: "overlay.end", params: { session: "session", state: "done" } },
    { method: "tabs.rename", params: { session: SESSION } },
    { method: "tabs.closeSession", params: { session: "session" } },
  ]);
});

test("an extension that knows no sessions is told of none", async () => {
  const { browser, tool, run, pass } = start();
  browser.version = "0.1.9";
  // A tab that the chat didn't open. Without sessions the list can't leave it out, so both tabs
  // appear and the heading about this chat's tabs is missing.
  browser.tabs.set(1, "http://other/");
  await run({ action: "open", url: "http://a/" });
  expect((await run({ action: "tabs" })).text).toMatch(/^Tab 1 .*\nTab 2 /);
  // Looks for the key itself, so even a session with an undefined value would be found.
  const isAboutSessions = ({ params }: Asked) => "session" in params;
  expect(browser.asked.filter(isAboutSessions)).toEqual([]);
  // The answer about sessions is kept for a minute, so two actions ask for the status once.
  expect(browser.asked.filter(({ method }) => method === "status")).toHaveLength(1);
  // Exactly as long as that answer is kept, which makes it too old to use.
  pass(60_000);
  await tool.closeTabs("session");
  // The chat's own tab 2 is closed by its number, and the other tab stays.
  expect([...browser.tabs.keys()]).toEqual([1]);

  browser.broken.set("status", "Gone.");
  // A failing call becomes an answer with its message as the problem, so callers need no catch.
  const gone = { connected: false, problem: "Gone." };
  expect(await browserConnected(browser.call, "session")).toEqual(gone);
});

test("people with several browsers can name the one to work in", async () => {
  const names = ["Chrome at home", "Laptop"];
  // Shared by `list` and `choose`, so a choice shows in what is listed afterwards.
  let current = "Chrome at home";
  const browsers: BrowserToolDeps["browsers"] = {
    list: async () =>
      names.map((name) => ({
        name,
        via: "signed in directly",
        current: name === current,
        own: name === "Laptop",
      })),
    // Ignores case, so "laptop" finds "Laptop". `changed` is false when the browser was already
    // the current one, and the tool relies on that below.
    choose: async (_sessionId, wanted) => {
      const name = names.find((known) => known.toLowerCase() === wanted.toLowerCase());
      if (!name) throw new Error("No such browser.");
      const changed = name !== current;
      current = name;
      return { name, changed };
    },
  };
  const { run, tool } = start({ browsers });
  expect((await run({ action: "browsers" })).text).toBe(
    [
      "The person’s browsers online:",
      '- "Chrome at home" (signed in directly): this chat works in it',
      '- "Laptop" (signed in directly, on the device they write from)',
    ].join("\n"),
  );
  // With several browsers online, opening a page says which one it went to.
  expect((await run({ action: "open", url: "http://a/" })).text).toMatch(
    /^\(Opened in "Chrome at home", one of the person’s 2 browsers online: .*\)\nTab 1 /,
  );
  // The click isn't carried out: tab 1 was a number in the other browser and could mean another
  // page here.
  expect((await run({ action: "click", tab: 1, ref: 1, browser: "laptop" })).text).toBe(
    "Now working in Laptop. Its tabs are its own: open a page there (or list tabs) first.",
  );
  // Naming the browser that is already in use changes nothing, so this read goes ahead.
  expect((await run({ action: "read", tab: 1, browser: "laptop" })).text).toMatch(/^Tab 1 /);

  const fields = (schema: unknown) => rec(rec(schema).properties);
  expect(fields(tool.inputSchema)).toHaveProperty("browser");
  // With a single browser the model is offered neither the field nor the action for choosing one.
  expect(fields(start().tool.inputSchema)).not.toHaveProperty("browser");
  expect(JSON.stringify(fields(start().tool.inputSchema).action)).not.toContain("browsers");
});
