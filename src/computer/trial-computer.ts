/*
 * Builds a real controller around a scripted helper, overlay, set of windows and clock, so that
 * tests can drive it without touching a screen. A request goes in through `ask`, and the
 * controller's calls to the helper are recorded in `done`, passed to a hook if there is one, and
 * then answered from a table. Tests steer the answers through `screen` and `hooks`, and read the
 * effects from `done`, `shown` and `events`.
 */
import { join } from "node:path";
import { ScriptedClock } from "@velmora/core/scripted-clock";
import { trialFolder } from "@velmora/core/trial-folder";
import { type ComputerSettings, THIS_COMPUTER } from "@velmora/protocol/computer";
import { ComputerController } from "./computer-controller.ts";
import type { HelperNotification } from "./helper/computer-helper.ts";
import type { CallHelper, HelperApp } from "./helper/helper-types.ts";

const app = (id: string, name: string, running = true): HelperApp => ({
  id,
  name,
  running,
  hidden: false,
});

/**
 * The first app is the one under the pointer and with the keyboard until a test changes `screen`.
 * Thunderbird is the one that isn't running.
 */
export const APPS: readonly HelperApp[] = [
  app("org.gnome.TextEditor", "Text Editor"),
  app("xterm", "XTerm"),
  app("thunderbird", "Thunderbird", false),
  app("keepassxc", "KeePassXC"),
  app("gnome-control-center", "Settings"),
];

const SIZE = { maxWidth: 1280, maxHeight: 1280 };
/**
 * Two screen units make one picture pixel, and the display starts at x 100, so a mixed-up offset
 * or scale shows: pixel 55, 55 is the point 210, 110 on the screen.
 */
const rect = { x: 100, y: 0, width: 2000, height: 1000 };
/**
 * The answers take no parameters, so the picture stays 1000 by 500 whatever size is asked for.
 */
const shot = { data: "cGljdHVyZQ==", mime: "image/jpeg", width: 1000, height: 500, rect };

/**
 * For tests: a computer with a few apps and one display, whose pictures have half as many pixels as
 * the screen. Its helper answers as told, and remembers what it was asked to do.
 */
export async function trialComputer({
  background = true,
  platform = "linux",
  ...settings
}: Partial<ComputerSettings> & { background?: boolean; platform?: string } = {}) {
  const screen = {
    /** The app under every point, and the one with the keyboard. */
    under: (APPS[0] ?? null) as HelperApp | null,
    focused: (APPS[0] ?? null) as HelperApp | null,
    secure: false,
    link: null as string | null,
  };
  // In the order of the calls, with the parameters as they were passed.
  const done: [method: string, params: unknown][] = [];
  /** Called before a method is answered; what it throws is the answer. */
  const hooks = new Map<string, () => unknown>();
  // Functions rather than values, so that a change to `screen` counts from the next call on. In
  // the window's picture the first element's middle falls left of the edge, at x -47, and is
  // dropped; "Save" keeps number 2.
  const answers: Record<string, () => unknown> = {
    "permissions.status": () => ({ accessibility: true, screenRecording: true }),
    "displays.list": () => ({
      displays: [{ id: "d", name: "Main", primary: true, ...rect }],
    }),
    "apps.list": () => ({ apps: APPS }),
    "apps.frontmost": () => ({ app: screen.focused }),
    "capture.display": () => shot,
    "window.capture": () => ({
      ...shot,
      window: 7,
      title: "Notes",
      elements: [
        { rect: { x: 0, y: 0, width: 10, height: 10 }, role: "button", name: "Hidden" },
        { rect: { x: 200, y: 100, width: 20, height: 20 }, role: "button", name: "Save" },
      ],
    }),
    "inspect.point": () => ({ app: screen.under, link: screen.link }),
    "inspect.focused": () => ({ app: screen.focused, secure: screen.secure }),
    "cursor.position": () => ({ x: 300, y: 200 }),
    "bg.inspect": () => ({ link: screen.link }),
    "bg.focused": () => ({ secure: screen.secure }),
  };
  // Does nothing until the controller registers its listener below.
  let notify: (notification: HelperNotification) => void = () => {};
  const call = async (method: string, params: unknown) => {
    // Recorded before the hook runs, so a call that a hook makes fail is still in the list.
    done.push([method, params]);
    await hooks.get(method)?.();
    // A method without an entry succeeds with an empty object, which is enough for clicks and
    // keys.
    return answers[method]?.() ?? {};
  };
  const shown: string[] = [];
  const events: unknown[] = [];
  const clock = new ScriptedClock();
  const controller = new ComputerController({
    helper: {
      // With `background` false, the helper says at its start that it can't work in the
      // background.
      start: async () => ({ background }),
      call: call as CallHelper,
      onNotification: (listener) => {
        notify = listener;
        return () => {};
      },
      restart: () => {},
      shutdown: async () => {},
    },
    hasHelper: true,
    settingsPath: join(trialFolder(), "computer-use.json"),
    overlay: {
      show: () => shown.push("show"),
      hide: () => shown.push("hide"),
      paused: (on) => shown.push(on ? "waits" : "goes on"),
      esc: (phase) => shown.push(`esc ${phase}`),
    },
    windows: {
      hide: async () => void shown.push("aside"),
      restore: async () => void shown.push("restore"),
      // As if there were no second display to move to.
      moveAway: async () => false,
      moveBack: async () => void shown.push("back"),
      attention: (message) => shown.push(message),
      focus: async () => void shown.push("focus"),
    },
    event: (...event) => events.push(event),
    changed: () => {},
    platform,
    clock,
  });
  // The given settings come last, so a test can also pass `enabled: false`. They are in place
  // before the first request.
  await controller.settings((now) => ({ ...now, enabled: true, ...settings }));
  // Another `session` name gives a second conversation on the same controller.
  const ask = (method: string, params: object = {}, session = "s") =>
    controller.handle(THIS_COMPUTER, session, method, params) as Promise<never>;
  return {
    controller,
    screen,
    done,
    hooks,
    shown,
    events,
    clock,
    ask,
    /** What the helper was asked to do, without what it was only asked. */
    inputs: () => done.filter(([method]) => /^(bg\.(?!inspect|focused)|key|mouse)/.test(method)),
    // Looks up the listener when called; handing out the variable's value here could fix it to an
    // earlier one.
    notify: (method: string, params: Readonly<Record<string, unknown>>) =>
      notify({ method, params }),
    /** Answers with each result's note, or "done". */
    batch: async (...actions: readonly object[]): Promise<string[]> => {
      // A refused or failed action doesn't throw here; its note stands at its place in the list.
      const { results } = await ask("control.batch", { actions, size: SIZE });
      return (results as { ok: boolean; note?: string }[]).map(
        ({ ok, note }) => note ?? (ok ? "done" : "refused"),
      );
    },
    screenshot: (params: object = {}) => ask("screenshot", { size: SIZE, ...params }),
  };
}
