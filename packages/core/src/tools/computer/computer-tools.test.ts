/*
 * Runs the computer tools against a ScriptedComputer, which plays both the desktop and the person.
 * A case sets up facts about the apps, calls a tool by name through trialCall and compares the
 * text that the model would read. Many cases then look at what the scripted side recorded: the
 * cards shown, the methods called, the grants and who has control. Grants and control last between
 * calls on one computer, so the order of calls within a test matters, while a new start() begins
 * from nothing.
 */
import type { PermissionAnswer } from "@velmora/protocol/interactions";
import { expect, test } from "vitest";
import { trialCall } from "../trial-call.ts";
import type { ComputerToolDeps } from "./computer.ts";
import { createComputerTools } from "./computer-tools.ts";
import { namedIn } from "./named-in.ts";
import { type ComputerFacts, image, ScriptedComputer } from "./scripted-computer.ts";

/**
 * One app for each way a request can end: Notes and Mail can get everything, Terminal stops at
 * clicking, Vault is denied although its tier is full, and Settings has no tier, as a part of the
 * system has.
 */
const APPS: ComputerFacts["apps"] = {
  Notes: { tier: "full" },
  Mail: { tier: "full" },
  Terminal: { tier: "click" },
  Vault: { tier: "full", denied: true },
  Settings: { tier: null },
};

/**
 * Builds a new computer and its tools. `facts` replaces whole entries of the scripted desktop, so
 * passing `apps` would drop APPS, and `more` goes last so that a test can add or replace single
 * deps such as `where` and `wanted`.
 */
function start(facts: Partial<ComputerFacts> = {}, more: Partial<ComputerToolDeps> = {}) {
  const computer = new ScriptedComputer({ apps: APPS, ...facts });
  const tools = createComputerTools({ ...computer.deps, ...more });
  return { computer, run: (name: string, input: unknown) => trialCall(tools, name, input) };
}

/** The person answers a card on another device. */
const allow = (...ids: string[]): PermissionAnswer => ({
  behavior: "allow",
  computer: { grants: ids.map((id) => ({ id, tier: "view" })), always: false },
});

test("the person is asked once for the apps that they can allow", async () => {
  const { computer, run } = start(
    { answer: () => allow("Notes", "Mail") },
    { where: async () => ({ deviceId: "d1", name: "Laptop" }) },
  );
  // Only Notes and Mail can end up on the card. Vault, Settings and Chess each give a line of
  // their own in the answer, and the call still counts as a success because two apps were allowed.
  const apps = ["Notes", "Mail", "Vault", "Settings", "Chess"];
  const { text, isError } = await run("ComputerAccess", { apps, reason: " To plan. " });
  expect(isError).toBeUndefined();
  expect(text.split("\n")).toEqual([
    expect.stringMatching(
      /^You may use: Notes \(view only \(screenshots\)\), Mail \(.*If you need more in an app/,
    ),
    'No app called "Chess" is on this computer.',
    "Vault is on the person's denied list: don't ask for it again.",
    "Settings can't be used: it's part of the system or Velmora itself.",
  ]);
  expect(computer.cards).toMatchObject([
    {
      toolName: "ComputerAccess",
      input: {
        apps: [{ app: { id: "Notes" } }, { app: { id: "Mail" } }],
        reason: "To plan.",
        computer: { deviceId: "d1", name: "Laptop" },
      },
      suggestedRule: "",
    },
  ]);

  // Asking again offers what an app may not do yet, and nothing else.
  computer.granted.set("Mail", "full");
  // The first answer gave both apps the view tier. With Mail now raised to full, its highest, only
  // Notes has something left to offer, from view up to full.
  await run("ComputerAccess", { apps: ["Notes", "Mail"] });
  expect(computer.cards[1]?.input).toMatchObject({
    apps: [{ app: { id: "Notes" }, tier: "full", granted: "view" }],
  });
});

// With `said` naming Notes, the first call grants it in full without a card. The second call then
// asks for Mail alone. No `answer` is given, so that card is denied, which doesn't matter here as
// only its content is checked.
test("what the person named themselves isn’t asked", async () => {
  const said = start({}, { wanted: async () => ({ all: false, said: "open notes please" }) });
  expect((await said.run("ComputerAccess", { apps: ["Notes"] })).text).toContain("Notes (full)");
  await said.run("ComputerAccess", { apps: ["Notes", "Mail"] });
  expect(said.computer.cards).toMatchObject([{ input: { apps: [{ app: { id: "Mail" } }] } }]);

  // `all` skips the cards but lifts no limit: Terminal still gets its own highest tier, click, and
  // the denied Vault gets no grant.
  const all = start({}, { wanted: async () => ({ all: true, said: "" }) });
  all.computer.granted.set("Notes", "view");
  const { text } = await all.run("ComputerAccess", { apps: ["Notes", "Terminal", "Vault"] });
  expect(text).toContain("Terminal (click only (left clicks and scrolling))");
  expect([all.computer.cards, all.computer.granted.get("Vault")]).toEqual([[], undefined]);
});

// The rows that look alike differ in one rule. "Qt" has two letters but is the full name, so it
// counts, while "TV" is only what is left of "Apple TV" and is too short. "chromebook" fails
// because a letter follows the name, and "öl" because ö counts as a letter before the l. The
// double space and the "c++ (x)" row check that spaces match loosely and that signs are escaped in
// the pattern.
test.each([
  ["open google chrome please", "Google Chrome", true],
  ["look it up in Chrome.", "Google Chrome", true],
  ["my chromebook is slow", "Chrome", false],
  ["start qt", "Qt.app", true],
  ["watch tv", "Apple TV", false],
  ["use visual  studio code", "Microsoft Visual Studio Code", true],
  ["in öl", "L", false],
  ["with c++ (x)", "C++ (X)", true],
  ["anything", "", false],
])("“%s” names %s: %s", (said, app, named) => {
  expect(namedIn(said, app)).toBe(named);
});

test("a refusal says what the person said", async () => {
  // Each refusal starts from a new computer, so no grant from an earlier one can turn it into a
  // success. The error flag is checked here, which leaves the text to the caller.
  const refused = async (facts: Partial<ComputerFacts>, tool: string, input: unknown) => {
    const { text, isError } = await start(facts).run(tool, input);
    expect(isError).toBe(true);
    return text;
  };
  const no = () => ({ behavior: "deny", message: "Not now." }) as const;
  const apps = { apps: ["Notes", "Chess"] };
  expect(await refused({ answer: no }, "ComputerAccess", apps)).toBe(
    'The person didn\'t allow it and said: Not now.\nNo app called "Chess" is on this computer.',
  );
  // Nothing in this request can be allowed, so the person has nothing to answer and the text
  // speaks of no refusal by them.
  expect(await refused({}, "ComputerAccess", { apps: ["Chess"] })).toBe(
    'You may use no apps on this computer.\nNo app called "Chess" is on this computer.',
  );
  expect(await refused({ answer: no }, "FullControl", { action: "request" })).toBe(
    "The person kept control and said: Not now.",
  );
  // Throws in place of the computer's answer, as a computer does that has the feature switched
  // off. The sentence must reach the model with a lead before it, not escape as an exception.
  const off = () => {
    throw new Error("Computer use is off.");
  };
  expect(await refused({ methods: { "access.prepare": off } }, "ComputerAccess", apps)).toBe(
    "Computer use isn't available: Computer use is off.",
  );
  const old = { answer: () => allow("Notes"), methods: { "access.grant": unknownRequest } };
  expect(await refused(old, "OpenApp", { app: "Notes" })).toMatch(
    /^The desktop app on that computer is too old to take an answer given on another device/,
  );
  // An empty object lacks the fields that a screenshot must have, so askComputer rejects it before
  // anything tries to store an image.
  expect(await refused({ methods: { screenshot: () => ({}) } }, "Screenshot", {})).toBe(
    "The computer gave an answer that can’t be read.",
  );
});

/**
 * The message has to begin with the words that relayAnswer looks for, or the error would pass
 * through unchanged. The test above can use this const because its body runs only after the module
 * has loaded.
 */
const unknownRequest = () => {
  throw new Error("Unknown computer use request: access.grant");
};

test("an app opens behind the person’s own, and in front in Full control", async () => {
  const { computer, run } = start({ answer: () => allow("Notes") });
  const opened = await run("OpenApp", { app: " notes " });
  expect(opened.text).toBe(
    [
      "Opened Notes. Screenshot of Notes’s window, 800×600 pixels.",
      "Controls (aim at one with element instead of a coordinate):",
      '[1] button "Send" (disabled)',
      "<image/png>",
    ].join("\n"),
  );
  // The scripted store uses the bytes themselves as the hash, and the scripted image holds the
  // app's name, so the blob "Notes" proves that the right window was captured and decoded.
  expect(opened.content[1]).toEqual({ type: "image", mime: "image/png", blob: "Notes" });
  expect(computer.hasControl).toBe(false);
  expect((await run("OpenApp", { app: "Vault" })).text).toBe(
    "You may not use Vault.\nVault is on the person's denied list: don't ask for it again.",
  );

  // ScriptedComputer has no answer of its own for apps.list, so the test supplies one. Vault's
  // null grant must leave it in the list without the words on how it may be used.
  const list = [
    { app: { id: "m", name: "Mail" }, running: true, granted: "full" },
    { app: { id: "v", name: "Vault" }, running: false, granted: null },
  ];
  const full = start({ mode: "full", methods: { "apps.list": () => ({ apps: list }) } });
  expect((await full.run("OpenApp", { app: "mail" })).text).toBe(
    "Opened Mail and brought it to the front.",
  );
  // Full mode lets the scripted computer hand over control at once, so opening Mail takes the
  // mouse and keyboard without a card.
  expect([full.computer.hasControl, full.computer.cards]).toEqual([true, []]);
  expect((await full.run("ComputerApps", {})).text).toBe(
    "Mail (running) — you may use it: full\nVault",
  );
  expect((await full.run("ComputerAccess", { apps: ["Mail"] })).text).toMatch(
    /^Full control is on: .* and the person's denied apps \(Vault\)\.\n\nYou take over/,
  );
  expect((await full.run("FullControl", { action: "release" })).text).toBe(
    "The person has their mouse and keyboard back.",
  );
  expect(full.computer.hasControl).toBe(false);
});

test("actions run until one fails, and take the mouse only where they have to", async () => {
  // Three results for the four actions below: the third fails, so the last never ran and the text
  // has to say that one is left. The failed step goes by its summary, "Greet Bob", rather than by
  // "type".
  const results = [
    { action: "left_click", ok: true },
    { action: "screenshot", ok: true, note: "The window.", screenshot: image("after") },
    { action: "type", ok: false, note: "The field is gone." },
  ];
  const methods = { "control.batch": () => ({ results }) };
  const actions = [
    { action: "left_click", element: 4 },
    { action: "screenshot" },
    { action: "type", text: "Hi", summary: "Greet Bob" },
    { action: "key", text: "Return" },
  ];
  const { computer, run } = start({ methods });
  expect((await run("ComputerAction", { actions })).text).toBe(
    "You may use no apps yet: ask with ComputerAccess first.",
  );
  computer.granted.set("Notes", "full");
  expect(await run("ComputerAction", { actions })).toMatchObject({
    isError: true,
    text: [
      "1. left_click: done",
      "2. screenshot: The window.",
      "<image/png>",
      "3. Greet Bob: not done — The field is gone.",
      "The other 1 actions didn't run.",
    ].join("\n"),
  });
  // The scripted computer works in the background unless told otherwise, so these actions must
  // leave the person's mouse alone.
  expect(computer.calls).not.toContain("control.request");

  // Without background work the same actions need control. The first request is refused, the
  // person's answer is passed on with control.allow, and a further request succeeds; hasControl
  // can't become true in any other way here.
  const shared = start({
    methods,
    background: false,
    answer: () => ({ behavior: "allow", computer: { always: false } }),
  });
  shared.computer.granted.set("Notes", "full");
  await shared.run("ComputerAction", { actions });
  expect(shared.computer.cards).toMatchObject([
    { toolName: "FullControl", input: { reason: "Greet Bob", apps: [{ app: { id: "Notes" } }] } },
  ]);
  expect(shared.computer.hasControl).toBe(true);

  // Input that is out of range must be turned down before the computer hears of it. Emptying the
  // recorded calls in place, in the same array that the computer writes to, makes the empty list
  // at the end prove that.
  for (const wrong of [{ amount: 201 }, { duration: 11 }, { coordinate: [20_001, 0] }]) {
    const { calls } = computer;
    calls.length = 0;
    const { text } = await run("ComputerAction", { actions: [{ action: "scroll", ...wrong }] });
    expect([text, calls]).toEqual([expect.stringMatching(/^Not a list of actions: .+\.$/), []]);
  }
});
