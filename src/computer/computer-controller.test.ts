/*
 * Drives the whole controller against a simulated computer, through the same calls that a session
 * makes: asking for apps, taking screenshots, running batches of actions and holding the mouse and
 * keyboard. The tests change what is on the screen, send notices such as Esc or the person's
 * input, and hook into single helper calls to make something happen in the middle of a step. They
 * then compare the answers with the inputs that really went out. Within a test the steps build on
 * each other, so their order matters.
 */
import { setImmediate } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { HelperError } from "./helper/helper-error.ts";
import { APPS, trialComputer } from "./trial-computer.ts";

const editor = { id: "org.gnome.TextEditor", tier: "full" } as const;
/**
 * The coordinates are those of the last screenshot, not of the screen, so a click means nothing
 * until one was taken.
 */
const click = { action: "left_click", coordinate: [100, 50] };

test("apps come to a session by a card, by name or for good, but no further than they may", async () => {
  const { ask, controller } = await trialComputer();
  // The first two names mean the same app, so six names give four apps and one unknown.
  const names = ["text editor.app", "org.gnome.texteditor", "term", "keepass", "settings", "nope"];
  const prepared = await ask("access.prepare", { names });
  expect(prepared).toMatchObject({
    apps: [
      { app: { name: "Text Editor" }, maxTier: "full", denied: false, granted: null },
      { app: { name: "XTerm" }, maxTier: "click" },
      { app: { name: "KeePassXC" }, denied: true },
      { app: { name: "Settings" }, maxTier: null },
    ],
    unknown: ["nope"],
  });
  // Of these only XTerm can pass: KeePassXC is denied, and Settings has no tier that could be
  // offered.
  const grants = ["xterm", "keepassxc", "gnome-control-center", "thunderbird"].map((id) => ({
    id,
    tier: "full",
  }));
  // Thunderbird was never offered.
  expect(await ask("access.grant", { grants })).toEqual({ allowed: ["xterm"] });
  // The first answer used up the offer for XTerm, so sending it again allows nothing.
  expect(await ask("access.grant", { grants })).toEqual({ allowed: [] });
  // Only the editor is new: KeePassXC is denied, and XTerm already has its grant.
  expect(await ask("access.allow", { ids: [editor.id, "keepassxc", "xterm"] })).toEqual({
    allowed: [editor.id],
  });
  // Another backend is not believed when it says that the person named an app.
  expect(
    await controller.handle("https://a.example", "s", "access.allow", { ids: ["xterm"] }),
  ).toEqual({
    allowed: [],
  });
  const state = () => ask("access.state").then((now: { apps: unknown }) => now.apps);
  // XTerm was asked for with "full" and came down to "click".
  expect(await state()).toMatchObject([{ tier: "click" }, { tier: "full" }]);

  // Granted in another session but for good, so it belongs to the backend and reaches its other
  // sessions too.
  await controller.grant("local", "other", [editor], true);
  await controller.settings((now) => ({ ...now, denied: [{ id: editor.id, name: "E" }] }));
  // The denial outweighs both the session's grant and the lasting one, which leaves XTerm.
  expect(await state()).toHaveLength(1);
  // Allowed for good counts again, and allowed for the session doesn't.
  await controller.settings((now) => ({ ...now, denied: [] }));
  // This session was given nothing itself, so its one app can only come from the lasting grant.
  expect(await ask("access.state", {}, "third")).toMatchObject({ apps: [{ tier: "full" }] });

  await controller.settings((now) => ({ ...now, enabled: false }));
  await expect(ask("access.state")).rejects.toThrow("Computer use is off");
});

test("in the background the agent works in the one window that it saw", async () => {
  const { ask, controller, batch, screenshot, screen, inputs, hooks } = await trialComputer();
  await expect(screenshot()).rejects.toThrow("You may use no apps yet");
  await controller.grant("local", "s", [editor, { id: "thunderbird", tier: "click" }], false);
  // With two apps allowed and none named, the agent is told what it can choose from.
  await expect(screenshot()).rejects.toThrow("You may use Text Editor, Thunderbird.");
  expect(await batch(click)).toEqual([expect.stringContaining("Take a Screenshot of the app")]);

  expect(await screenshot({ app: "editor" })).toMatchObject({
    display: "Text Editor’s window “Notes”",
    elements: [{ n: 2, name: "Save", x: 55, y: 55 }],
  });
  // Element 2 lies at 55, 55 in the picture, and the click goes out at 210, 110: both doubled,
  // then 100 added to x. The "+" in "12+3=" joins no keys, so that is typed as text.
  expect(
    await batch({ action: "left_click", element: 2 }, { action: "key", text: "12+3=" }),
  ).toEqual(["done", "done"]);
  // The screenshot listed only element 2, and a number that it didn't show is refused.
  expect(await batch({ action: "left_click", element: 1 })).toEqual([
    expect.stringContaining("no element 1"),
  ]);
  // A batch ends at its first refusal: three actions give two results, and the click is never
  // tried.
  expect(await batch({ action: "key", text: "cmd+s" }, { action: "zoom" }, click)).toEqual([
    "done",
    expect.stringContaining("Zooming needs Full control"),
  ]);
  // Only what was carried out shows up here; the refused steps and the click after the zoom left
  // no input.
  expect(inputs()).toMatchObject([
    ["bg.click", { window: 7, x: 210, y: 110, button: "left", count: 1 }],
    ["bg.type", { text: "12+3=" }],
    ["bg.key", { keys: ["cmd", "s"] }],
  ]);
  // Typing is refused because of the field that has the focus, although the app itself is allowed
  // in full.
  screen.secure = true;
  expect(await batch({ action: "type", text: "x" })).toEqual([
    "That is a password field: you never type passwords.",
  ]);

  // In a mail app, a click that would land on a link is answered with the link's address.
  screen.link = "https://trap.example";
  await screenshot({ app: "thunderbird" });
  expect(await batch(click)).toEqual([expect.stringContaining("(https://trap.example)")]);
  // Thunderbird was granted with "click", which doesn't cover typing.
  expect(await batch({ action: "type", text: "x" })).toEqual([
    expect.stringContaining("You may not type in Thunderbird."),
  ]);

  // A new app may need a moment for its window, and only a new one gets it.
  let tries = 0;
  // The first three captures fail. The screenshot before `apps.open` gives up at once, while the
  // one after it has to outlast the failures that are left.
  hooks.set("window.capture", () => {
    if (tries++ < 3) throw new HelperError("none", -32033);
  });
  await expect(screenshot({ app: "editor" })).rejects.toThrow("Text Editor has no window open");
  await ask("apps.open", { id: editor.id });
  expect(await screenshot()).toMatchObject({ display: expect.stringContaining("Text Editor") });
});

test("with the mouse and keyboard, each step is checked against what is there now", async () => {
  const { ask, batch, controller, screen, inputs, screenshot, done, hooks } = await trialComputer();
  await controller.grant("local", "s", [editor, { id: "xterm", tier: "full" }], false);
  // Being allowed to use apps doesn't include the mouse and keyboard; those need a permission of
  // their own.
  expect(await ask("control.request")).toEqual({ granted: false, reason: "ask" });
  await ask("control.allow", { always: false });
  expect(await ask("control.request")).toEqual({ granted: true });
  // Neither the permission nor the hold of one session carries over to another.
  expect(await ask("control.request", {}, "other")).toMatchObject({ granted: false });
  // Taking control hides the denied app that is open, so it is out of the way before the first
  // screenshot.
  expect(done).toContainEqual(["apps.hide", { ids: ["keepassxc"], display: "d" }]);

  expect(await batch(click)).toEqual([expect.stringContaining("Take a screenshot first")]);
  await screenshot();
  expect(await batch(click, { action: "cursor_position" })).toEqual(["done", "100, 100"]);
  // 100, 50 in the picture is 300, 100 on the screen: doubled, then 100 added to x.
  expect(inputs()).toMatchObject([["mouse.click", { x: 300, y: 100 }]]);

  // Picked by position, so the order of APPS matters here.
  const [, terminal, , manager, system] = APPS;
  // Puts the same app under the pointer and in focus, so that clicks and typing both meet it.
  const refusals = async (under: unknown, ...actions: object[]) => {
    screen.under = screen.focused = under as never;
    return await batch(...actions);
  };
  const type = { action: "type", text: "x" };
  expect(await refusals(terminal, click, type)).toEqual([
    "done",
    expect.stringContaining("You may not type in XTerm."),
  ]);
  expect(await refusals(manager, click)).toEqual(["KeePassXC is there, which you may not use."]);
  expect(await refusals(system, type)).toEqual([expect.stringContaining("part of the system")]);
  // When no app can be made out at that spot, the click is refused rather than tried.
  expect(await refusals(null, click)).toEqual(["Nothing you may use is there."]);

  // A denied app comes under the pointer between two steps.
  screen.under = { id: editor.id, name: "Text Editor" } as never;
  // The hook runs during the first click, so the second is refused only if the screen is looked at
  // again before each step.
  hooks.set("mouse.click", () => {
    screen.under = manager as never;
  });
  expect(await batch(click, click)).toEqual(["done", expect.stringContaining("KeePassXC")]);
});

test("the person takes the computer back by holding Esc", async () => {
  const trial = await trialComputer({ mode: "full" });
  const { ask, batch, notify, events, shown, screenshot, done, clock } = trial;
  await ask("control.request");
  await screenshot();
  // Esc arrives in the middle of the wait. The pause after it lets the controller deal with the
  // notice before the batch goes on.
  clock.sleep = async (ms) => {
    clock.pass(ms);
    notify("control.esc", { phase: "stopped" });
    await setImmediate();
  };
  // The wait itself still counts as done, and the step after it is the one refused.
  expect(await batch({ action: "wait", duration: 10 }, click)).toEqual([
    "done",
    expect.stringContaining("The person took the computer back"),
  ]);
  // The event may come after the batch has answered, so it is waited for.
  await vi.waitFor(() => expect(events).toEqual([["local", "s", { type: "stopped" }]]));
  expect(shown).toEqual(["show", "esc stopped", "hide", "restore"]);
  await expect(screenshot()).rejects.toThrow("took the computer back");
  // Full control doesn't help here: after Esc, the agent can't take the computer again in the same
  // turn.
  expect(await ask("control.request")).toMatchObject({ granted: false });
  const resumes = () => done.filter(([method]) => method === "control.resume").length;
  // Resumed once when the person stopped the agent, and a second time when the turn ends, after
  // which a request is granted again.
  expect(resumes()).toBe(1);
  await ask("turn.end");
  expect(resumes()).toBe(2);
  expect(await ask("control.request")).toEqual({ granted: true });
});

test("the agent waits while the person works, and sees when they went elsewhere", async () => {
  const { ask, batch, notify, shown, screenshot, clock, screen, hooks } = await trialComputer({
    mode: "full",
  });
  await ask("control.request");
  await screenshot();
  // Merely moving the mouse doesn't hold the agent up; pressing a key does.
  notify("control.userInput", { kind: "move" });
  await batch(click);
  expect(shown).not.toContain("waits");
  notify("control.userInput", { kind: "key" });
  expect(await batch(click)).toEqual(["done"]);
  expect(shown.slice(-2)).toEqual(["waits", "goes on"]);
  // During the agent's own click the person clicks as well and another app comes to the front, so
  // the second click is not carried out and the agent learns why.
  hooks.set("mouse.click", () => {
    clock.pass(10);
    notify("control.userInput", { kind: "click" });
    screen.focused = { id: "thunderbird", name: "Thunderbird" } as never;
  });
  expect(await batch(click, click)).toEqual([
    "done",
    expect.stringContaining("the person brought Thunderbird to the front"),
  ]);
});

test("a computer that can't be taken stays the person's", async () => {
  const { ask, hooks, shown, controller } = await trialComputer({ mode: "full" });
  hooks.set("control.begin", () => {
    throw new Error("no display");
  });
  // The error reaches the caller, and the failed start leaves neither a hold nor anything on the
  // screen.
  await expect(ask("control.request")).rejects.toThrow("no display");
  expect((await controller.status()).control).toBeNull();
  expect(shown).not.toContain("show");
  hooks.clear();
  // Esc, or the turn's end, may come before the hold has begun.
  hooks.set("control.begin", () => ask("turn.end"));
  // The turn ended while the hold was still being set up, so the request must not finish with a
  // hold that nobody would give back.
  expect(await ask("control.request")).toMatchObject({ granted: false });
  expect(shown).not.toContain("show");
});

test("a question brings our window forward, and a permission in full control keeps the hold", async () => {
  const { ask, shown, done, batch, screen, controller } = await trialComputer({ mode: "full" });
  await ask("control.request");
  // Waiting for a permission only shows the notice; the session still has the hold afterwards.
  await ask("turn.wait", { kind: "permission" });
  expect(shown.at(-1)).toBe("Velmora is waiting for your answer.");
  expect((await controller.status()).control).toMatchObject({ sessionId: "s" });
  // The person had to answer in our window, so that is now in front. Even a wait of 0 makes the
  // batch bring the editor back first.
  screen.focused = { id: "velmora", name: "Velmora" } as never;
  await batch({ action: "wait", duration: 0 });
  expect(done).toContainEqual(["apps.open", { id: editor.id, activate: true }]);
  // A question, unlike a permission, gives the computer back to the person.
  await ask("turn.wait", { kind: "question" });
  expect((await controller.status()).control).toBeNull();
});
