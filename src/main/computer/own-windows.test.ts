/*
 * Tries ownWindows on windows and displays that live in memory. The fake windows keep their bounds
 * and state in a record that the tests read after each step, so what counts is where a window ends
 * up, not which calls were made.
 */
import { expect, test } from "vitest";
import type { AppWindow, WindowState } from "../../runtime/app-window.ts";
import type { Display, Rectangle } from "../../runtime/displays.ts";
import { ownWindows } from "./own-windows.ts";

/**
 * Displays stand in a row, all 1000 high; the one at x 0 is the primary.
 */
const display = (id: string, x: number, width: number, scale = 1): Display => ({
  id,
  name: id,
  bounds: { x, y: 0, width, height: 1000 },
  scale,
  isPrimary: x === 0,
});

function trialWindow(bounds: Rectangle, state: WindowState = "normal") {
  const at = { bounds, state };
  const window: Partial<AppWindow> = {
    isClosed: false,
    bounds: async () => at.bounds,
    setBounds: async (change) => {
      at.bounds = { ...at.bounds, ...change };
    },
    state: async () => at.state,
    setState: async (next) => {
      at.state = next;
    },
    // Showing makes any window normal, so one that was restored by mistake would be noticed.
    show: async () => {
      at.state = "normal";
    },
  };
  return { at, window: window as AppWindow };
}

function trial(displays: readonly Display[], ...windows: readonly { window: AppWindow }[]) {
  return ownWindows({
    windows: () => windows.map(({ window }) => window),
    displays: async () => displays,
    notifications: { show: () => () => {} },
    isHidden: false,
    log: () => {},
  });
}

/**
 * The helper's view of display a. With a scale of 1, its pixels equal the windows' points.
 */
const worked = { id: "d", name: "d", primary: true, x: 0, y: 0, width: 1500, height: 1000 };

test("our windows go to the largest other display, and come back as they were", async () => {
  const small = trialWindow({ x: 10, y: 10, width: 400, height: 300 }, "maximized");
  // Its middle is at x 10 + 1500 = 1510, past the right edge of a, so it counts as on b and isn't
  // moved.
  const large = trialWindow({ x: 10, y: 10, width: 3000, height: 300 });
  const elsewhere = trialWindow({ x: 1600, y: 10, width: 100, height: 100 });
  // Without a, where the agent works, c is the largest: 900 by 1000 against 800 by 1000.
  const all = [display("a", 0, 1500), display("b", 1500, 800), display("c", 2300, 900)];
  const windows = trial(all, small, large, elsewhere);
  expect(await windows.moveAway(worked)).toBe(true);
  // Centred on c: x is 2300 + (900 - 400) / 2, y is (1000 - 300) / 2.
  expect(small.at).toEqual({
    bounds: { x: 2550, y: 350, width: 400, height: 300 },
    state: "maximized",
  });
  await windows.moveBack();
  expect(small.at).toEqual({
    bounds: { x: 10, y: 10, width: 400, height: 300 },
    state: "maximized",
  });
  expect(large.at.bounds.width).toBe(3000);
  expect(elsewhere.at.bounds.x).toBe(1600);
});

test("without another display they step aside, but for those that already had", async () => {
  const [shown, put] = [trialWindow(worked), trialWindow(worked, "minimized")];
  const windows = trial([display("a", 0, 1500)], shown, put);
  expect(await windows.moveAway(worked)).toBe(false);
  await windows.hide(worked);
  expect(shown.at.state).toBe("minimized");
  await windows.restore();
  // The second window was minimized before hide, so restore leaves it so.
  expect([shown.at.state, put.at.state]).toEqual(["normal", "minimized"]);
});
