/*
 * Checks the pure view arithmetic with numbers that can be worked out by hand.
 */
import { expect, test } from "vitest";
import { clampPan, doubleClickScale, FIT_VIEW, softClampPan, zoomAbout } from "./zoom-view.ts";

/**
 * At scale 2 this is 1600 by 800, which overhangs the stage by 300 and 100 on each side. While
 * held, a quarter of the stage is added: 550 and 250.
 */
const picture = { width: 800, height: 400 };
const stage = { width: 1000, height: 600 };

test("what lies under the pointer stays there, up to the limits of the zoom", () => {
  // The ratio is 1.5, so x becomes 100 - 70 * 1.5 = -5 and y becomes 50 - 60 * 1.5 = -40.
  const view = zoomAbout({ scale: 2, x: 30, y: -10 }, 3, { x: 100, y: 50 });
  const under = ({ scale, x, y }: typeof view) => [(100 - x) / scale, (50 - y) / scale];
  expect(under(view)).toEqual(under({ scale: 2, x: 30, y: -10 }));
  expect(zoomAbout(view, 99, { x: 0, y: 0 }).scale).toBe(8);
  expect(clampPan(zoomAbout(view, 0.2, { x: 100, y: 50 }), picture, stage)).toEqual(FIT_VIEW);
});

test("a double click shows a picture at its own size if that is much larger", () => {
  // 1 / 0.4 is 2.5; 1 / 0.9 is below 1.25 and gives 2; 1 / 0.05 is capped at 8; an unknown share
  // of 0 gives 2.
  expect([0.4, 0.9, 0.05, 0].map(doubleClickScale)).toEqual([2.5, 2, 8, 2]);
});

test("a picture covers the stage where it can, and gives way a little while it is held", () => {
  const far = { scale: 2, x: 5000, y: -5000 };
  expect(clampPan(far, picture, stage)).toEqual({ scale: 2, x: 300, y: -100 });
  expect(softClampPan(far, picture, stage)).toEqual({ scale: 2, x: 550, y: -250 });
});
