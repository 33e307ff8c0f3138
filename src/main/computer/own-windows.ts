/*
 * Moves the app's windows off the display an agent works on, and later undoes it. There are two
 * pairs of calls: hide and restore minimize and show, moveAway and moveBack change displays. What
 * the first call of a pair did is kept in a variable that the second empties. A window belongs to
 * the display nearest its middle, and displays are compared in pixels when the question comes from
 * the helper.
 */
import type { ShellWindows } from "../../computer/shell-windows.ts";
import type { AppWindow, WindowState } from "../../runtime/app-window.ts";
import type { Display, ListDisplays, Rectangle } from "../../runtime/displays.ts";
import type { Notifications } from "../../runtime/notifications.ts";

export interface OwnWindowsNeeds {
  /** Of the app's open windows, the one used last first. */
  readonly windows: () => readonly AppWindow[];
  readonly displays: ListDisplays;
  readonly notifications: Notifications;
  /** Nobody watches this run. */
  readonly isHidden: boolean;
  readonly log: (line: string) => void;
}

interface Moved {
  readonly window: AppWindow;
  readonly bounds: Rectangle;
  readonly state: WindowState;
}

/** Keeps the app's own windows out of the agent's way, and brings them to the person's eye. */
export function ownWindows(needs: OwnWindowsNeeds): ShellWindows {
  const { windows, displays, notifications, isHidden, log } = needs;
  let aside: readonly AppWindow[] = [];
  // Grows with each moveAway until moveBack, whereas aside is replaced by each hide.
  let moved: readonly Moved[] = [];

  /** The open windows with a place on the display, or all of them. */
  const on = async (display: Display | undefined, all: readonly Display[]) => {
    const found: Moved[] = [];
    for (const window of windows()) {
      if (window.isClosed) continue;
      const [bounds, state] = [await window.bounds(), await window.state()];
      // Compares by identity, so the display must come from this same list; one from another call
      // to displays might not match.
      if (!display || displayAt(all, bounds) === display) found.push({ window, bounds, state });
    }
    return found;
  };
  const focus = async () => {
    const [latest] = windows();
    if (latest && !isHidden) await latest.focus();
  };

  return {
    async hide(display) {
      const all = await displays();
      // Without a display, all open windows count. Those minimized already are left out, so that
      // restore doesn't open what the person had put away.
      const visible = (
        await on(display ? displayAt(all, display, inPixels) : undefined, all)
      ).filter(({ state }) => state !== "minimized");
      // Noted before the first one is minimized: if a step fails midway, restore still knows them
      // all.
      aside = visible.map(({ window }) => window);
      for (const window of aside) await window.setState("minimized");
      log(`computer use: ${aside.length} window(s) stepped aside`);
    },
    async restore() {
      const back = aside;
      // Emptied before the first await, so a second call meanwhile finds nothing to do.
      aside = [];
      for (const window of back) if (!window.isClosed) await window.show();
    },
    async moveAway(helperDisplay) {
      const all = await displays();
      // The helper gives pixels, so each display is scaled before comparing: one at x 1500 with
      // scale 2 starts at 3000.
      const worked = displayAt(all, helperDisplay, inPixels);
      // With a single display nothing is left after the filter, and the caller learns by false
      // that no window was moved.
      const target = all
        .filter((display) => display !== worked)
        .toSorted((a, b) => area(b) - area(a))[0];
      if (!target) return false;
      // Fullscreen windows stay where they are, and aren't recorded for moveBack.
      const away = (await on(worked, all)).filter(({ state }) => state !== "fullscreen");
      moved = [...moved, ...away];
      for (const { window, bounds, state } of away) {
        // Bounds are set while the window is normal. One that was maximized is maximized again
        // afterwards, now on the target display.
        if (state !== "normal") await window.setState("normal");
        await window.setBounds(centred(bounds, target.bounds));
        if (state === "maximized") await window.setState("maximized");
      }
      log(`computer use: ${away.length} window(s) moved to another monitor`);
      return true;
    },
    async moveBack() {
      const back = moved;
      moved = [];
      for (const { window, bounds, state } of back) {
        if (window.isClosed) continue;
        // The same order as in moveAway: normal first, then the old bounds, then maximized if it
        // was.
        await window.setState("normal");
        await window.setBounds(bounds);
        if (state === "maximized") await window.setState("maximized");
      }
    },
    attention(message) {
      // No notice when nobody watches, or when there is no window that a click could bring up.
      if (isHidden || windows().length === 0) return;
      notifications.show({
        title: "Velmora",
        body: message,
        clicked: () => void focus().catch(() => {}),
      });
    },
    focus,
  };
}

const middle = ({ x, y, width, height }: Rectangle) => ({ x: x + width / 2, y: y + height / 2 });
const area = ({ bounds }: Display) => bounds.width * bounds.height;

/** How far a point is from a rectangle; 0 within it. */
function distance({ x, y, width, height }: Rectangle, point: { x: number; y: number }): number {
  // At most one of the two differences is positive, and within the rectangle neither is, so 0
  // wins. For x 0, width 1500 and a point at 1510 it gives 10.
  const across = Math.max(x - point.x, 0, point.x - x - width);
  return Math.hypot(across, Math.max(y - point.y, 0, point.y - y - height));
}

function displayAt(
  all: readonly Display[],
  rect: Rectangle,
  boundsOf: (display: Display) => Rectangle = ({ bounds }) => bounds,
): Display | undefined {
  const far = (display: Display) => distance(boundsOf(display), middle(rect));
  // A middle outside every display still gets the nearest one. On a tie the sort keeps the list's
  // order, so the earlier display wins; an empty list gives undefined.
  return all.toSorted((a, b) => far(a) - far(b))[0];
}

/** Helpers count in pixels of the screen, the windows in points. */
const inPixels = ({ bounds, scale }: Display): Rectangle => ({
  x: bounds.x * scale,
  y: bounds.y * scale,
  width: bounds.width * scale,
  height: bounds.height * scale,
});

function centred({ width, height }: Rectangle, target: Rectangle): Rectangle {
  // A window larger than the target shrinks to fit: 3000 by 300 on a display of 900 by 1000
  // becomes 900 by 300.
  const size = { width: Math.min(width, target.width), height: Math.min(height, target.height) };
  return {
    ...size,
    x: Math.round(target.x + (target.width - size.width) / 2),
    y: Math.round(target.y + (target.height - size.height) / 2),
  };
}
