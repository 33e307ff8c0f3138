import type { MediaShape } from "../media-shape.ts";

const MAX_MASK_SIDE = 4096;
const MIN_BRUSH_PX = 4;
/** How much of the shorter side the largest brush covers. */
const BRUSH_SCALE = 0.4;
/** How far an arrow key moves the brush, as a share of its width. */
const KEY_STEP_SCALE = 0.5;
export const BRUSH_SIZES = { min: 1, max: 100, start: 12, step: 4 } as const;

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** The size in which a picture of this size is painted on. */
export function fitMaskSize({ width, height }: MediaShape): MediaShape {
  const factor = Math.min(1, MAX_MASK_SIDE / Math.max(width, height));
  const scaled = (side: number) => Math.max(1, Math.round(side * factor));
  return { width: scaled(width), height: scaled(height) };
}

export const clampBrushSize = (size: number) =>
  Math.min(BRUSH_SIZES.max, Math.max(BRUSH_SIZES.min, size));

/** In pixels of the mask. */
export const brushDiameter = (brushSize: number, { width, height }: MediaShape) =>
  Math.max(MIN_BRUSH_PX, (clampBrushSize(brushSize) / 100) * Math.min(width, height) * BRUSH_SCALE);

/** Where a place of the window lies on the mask. */
export function canvasPoint(at: Point, shown: DOMRect, size: MediaShape): Point {
  if (!shown.width || !shown.height) return { x: 0, y: 0 };
  const x = ((at.x - shown.left) / shown.width) * size.width;
  const y = ((at.y - shown.top) / shown.height) * size.height;
  return within({ x, y }, size);
}

const keySteps: Readonly<Record<string, Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

/** Where an arrow key moves the brush to; nothing for other keys. */
export function movePoint(
  key: string,
  from: Point,
  diameter: number,
  size: MediaShape,
): Point | undefined {
  const step = keySteps[key];
  if (!step) return undefined;
  const length = Math.max(1, diameter * KEY_STEP_SCALE);
  return within({ x: from.x + step.x * length, y: from.y + step.y * length }, size);
}

const within = ({ x, y }: Point, { width, height }: MediaShape): Point => ({
  x: Math.min(width, Math.max(0, x)),
  y: Math.min(height, Math.max(0, y)),
});

/** For people who don't see where the brush is. */
export function positionSentence({ x, y }: Point, { width, height }: MediaShape): string {
  const across = Math.round((x / width) * 100);
  const down = Math.round((y / height) * 100);
  return `Brush ${across} percent across, ${down} percent down.`;
}
