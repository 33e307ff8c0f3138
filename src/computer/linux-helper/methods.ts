/*
 * Builds the table of methods that answers the desktop app's requests, all over one connection to
 * the X server. Requests about windows go to `LinuxApps`, pictures to `Pictures`, and mouse and
 * keys to `Input`, which turns them into `xdotool` arguments. `PersonWatch` shares that `Input`,
 * to tell the agent's events from the person's and to refuse input once Esc was held. Before a
 * capture, the windows are filtered here by app, so `Pictures` draws just what it is given.
 */
import { HelperError, HelperErrorCode } from "../helper/helper-error.ts";
import type {
  HelperDisplay,
  HelperMethods,
  NamedApp,
  Point,
  ScreenRect,
} from "../helper/helper-types.ts";
import { listDisplays } from "../x11/displays.ts";
import { XServer } from "../x11/x-server.ts";
import { Input } from "./input.ts";
import { keyChord } from "./key-names.ts";
import { LinuxApps } from "./linux-apps.ts";
import { PersonWatch, type WatchListener } from "./person-watch.ts";
import { Pictures } from "./pictures.ts";
import { type ScreenWindow, windowAt } from "./screen-windows.ts";

const BUTTONS = { left: 1, middle: 2, right: 3 } as const;
const STEPS = 10;
/**
 * The X keysym of Escape. Which keycode carries it depends on the keyboard's mapping.
 */
const ESCAPE_SYMBOL = 0xff1b;

/** What there is no way to do on an X server, a window can't be worked without the person's mouse. */
type Missing = `bg.${string}` | "window.capture" | "permissions.request";

/**
 * Derived from `HelperMethods`, so a method added there fails to compile here until it is written
 * or listed as missing.
 */
export type LinuxMethods = {
  readonly [Method in Exclude<keyof HelperMethods, Missing>]: (
    params: HelperMethods[Method][0],
  ) => Promise<HelperMethods[Method][1]>;
};

export async function linuxMethods(listener: WatchListener): Promise<LinuxMethods> {
  const server = await XServer.connect();
  // Without its display there is nothing left to do, and whoever waits for an answer learns it so.
  server.onEnd(() => process.exit(1));
  const pictures = await Pictures.open(server);
  const apps = new LinuxApps(server);
  const escapeCode = await findEscape(server);
  const input = new Input(server, escapeCode);
  const watch = await PersonWatch.open(server, input, listener, escapeCode);

  const displayOf = async (id: string): Promise<HelperDisplay> => {
    // Listed anew each time, since displays can be unplugged between two requests.
    const display = (await listDisplays(server)).find((one) => one.id === id);
    if (!display) throw new HelperError("That display is gone.", HelperErrorCode.Failed);
    return display;
  };
  /** The window that gets the keys, whatever the window manager calls active. */
  const focused = async (windows: readonly ScreenWindow[]): Promise<NamedApp | null> => {
    let { focus: window } = await server.ask("GetInputFocus");
    // 0 means that no window has the focus and 1 that it follows the pointer, so the window under
    // the pointer is taken.
    if (window <= 1) return windowAt(windows, await pointer())?.app ?? null;
    for (;;) {
      const found = windows.find(({ id, client }) => id === window || client === window);
      if (found) return found.app;
      // The focus is often on a window inside the app's own, so the search climbs from parent to
      // parent until a listed window matches or the root is reached.
      const { parent } = await server.ask("QueryTree", window);
      if (!parent || parent === server.root) return null;
      window = parent;
    }
  };
  const pointer = async (): Promise<Point> => {
    const { rootX: x, rootY: y } = await server.ask("QueryPointer", server.root);
    return { x, y };
  };
  const to = ({ x, y }: Point) => ["mousemove", Math.round(x), Math.round(y)];

  return {
    "permissions.status": async () => ({ accessibility: true, screenRecording: true }),
    "displays.list": async () => ({ displays: await listDisplays(server) }),
    "apps.list": async ({ installed }) => ({ apps: await apps.list(installed) }),
    "apps.open": ({ id, activate }) => apps.open(id, activate),
    "apps.hide": async ({ ids, display }) =>
      apps.hide(ids, display === undefined ? undefined : await displayOf(display)),
    "apps.unhide": ({ ids }) => apps.unhide(ids),
    "apps.frontmost": async () => ({ app: await focused(await apps.windows()) }),
    "apps.activate": async ({ pid }) => {
      const windows = (await apps.windows()).filter(({ client }) => client !== 0);
      // The process that asks may have its windows shown by another.
      const own = windows.findLast((one) => one.pid === pid || one.app?.id === "velmora");
      if (own) await apps.activate(own);
    },

    "capture.display": async ({ display, apps: shown, exclude, region, ...how }) => {
      // A given region wins, and the display isn't looked up then.
      const rect: ScreenRect = region ?? (await displayOf(display));
      const windows = (await apps.windows()).filter(({ app, isVisible }) => {
        // A window that nobody owns up to could be a denied app's.
        if (!isVisible || !app) return false;
        // With a list of apps to show, `exclude` has no effect. With neither, the windows of all
        // known apps are drawn.
        return shown ? shown.includes(app.id) : !exclude?.includes(app.id);
      });
      return await pictures.take(rect, windows, how);
    },

    "control.begin": () => watch.begin(),
    "control.end": async () => watch.end(),
    "control.resume": async () => input.resume(),
    "input.releaseAll": () => input.releaseAll(),

    "inspect.point": async (point) => ({
      app: windowAt(await apps.windows(), point)?.app ?? null,
      link: null,
    }),
    "inspect.focused": async () => ({ app: await focused(await apps.windows()), secure: false }),
    "cursor.position": pointer,

    "key.press": ({ keys, repeat = 1 }) =>
      input.keys(["key", "--repeat", String(repeat), keyChord(keys)]),
    "key.type": async ({ text }) => {
      // `xdotool` has another key for a line's end than keyboards.
      for (const [at, line] of text.split(/\r?\n/).entries()) {
        // A break comes before each line but the first, and empty lines type nothing: "a\n\nb"
        // becomes a, Return, Return, b.
        if (at > 0) await input.keys(["key", "Return"]);
        if (line) await input.keys(["type", "--delay", "4", "--file", "-"], line);
      }
    },
    "mouse.move": (point) => input.mouse(to(point)),
    "mouse.click": ({ button, count, ...point }) =>
      input.mouse([...to(point), "click", "--repeat", count, "--delay", 60, BUTTONS[button]]),
    "mouse.drag": ({ from, to: end }) => {
      // Apps see a drag only when the pointer passes what lies between.
      const steps = Array.from({ length: STEPS }, (_, at) => {
        // Runs from 0.1 to 1, so a drag from x 0 to 100 passes 10, 20 and so on, and the last step
        // lands on the end itself.
        const part = (at + 1) / STEPS;
        const point = {
          x: from.x + (end.x - from.x) * part,
          y: from.y + (end.y - from.y) * part,
        };
        return ["sleep", 0.02, ...to(point)];
      });
      // Press, moves and release are one `xdotool` run, so no other request's input can come in
      // between through a later run.
      return input.mouse([
        ...to(from),
        "mousedown",
        1,
        ...steps.flat(),
        "sleep",
        0.05,
        "mouseup",
        1,
      ]);
    },
    "mouse.scroll": ({ dx, dy, ...point }) => {
      // X has no wheel events: buttons 4 and 5 scroll up and down, 6 and 7 left and right. A `dy`
      // of -3 becomes three clicks of button 4, and a zero adds nothing.
      const turn = (lines: number, back: number, forth: number) =>
        lines === 0 ? [] : ["click", "--repeat", Math.abs(lines), lines < 0 ? back : forth];
      return input.mouse([...to(point), ...turn(dy, 4, 5), ...turn(dx, 6, 7)]);
    },
  };
}

/** The key that the person holds to stop the agent, wherever their keyboard has it. */
async function findEscape(server: XServer): Promise<number> {
  const { min_keycode: first, max_keycode: last } = server.display;
  const keys = await server.ask("GetKeyboardMapping", first, last - first + 1);
  // The mapping has one list of symbols per keycode, beginning at the lowest. With a lowest
  // keycode of 8, a match at index 1 is keycode 9.
  return first + keys.findIndex((symbols) => symbols.includes(ESCAPE_SYMBOL));
}
