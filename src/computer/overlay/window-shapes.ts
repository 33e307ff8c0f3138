/** Shapes of windows, as the rectangles that together cover them. */
import type { ScreenRect } from "../helper/helper-types.ts";

/** A band along the four sides of a window. */
export function frameShape(width: number, height: number, edge: number): ScreenRect[] {
  const inner = Math.max(0, height - 2 * edge);
  return [
    { x: 0, y: 0, width, height: edge },
    { x: 0, y: height - edge, width, height: edge },
    { x: 0, y: edge, width: edge, height: inner },
    { x: width - edge, y: edge, width: edge, height: inner },
  ];
}

/** A window with round corners. */
export function roundedShape(width: number, height: number, wantedRadius: number): ScreenRect[] {
  const radius = Math.min(wantedRadius, width / 2, height / 2);
  const rectangles: ScreenRect[] = [];
  for (let y = 0; y < height; y += 1) {
    const fromEdge = Math.min(y, height - 1 - y);
    const across = radius - fromEdge - 0.5;
    const inset =
      fromEdge >= radius
        ? 0
        : Math.ceil(radius - Math.sqrt(Math.max(0, radius * radius - across * across)));
    const last = rectangles.at(-1);
    if (last?.x === inset) {
      rectangles[rectangles.length - 1] = { ...last, height: last.height + 1 };
    } else {
      rectangles.push({ x: inset, y, width: width - 2 * inset, height: 1 });
    }
  }
  return rectangles;
}
