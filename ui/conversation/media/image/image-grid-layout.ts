import type { MediaShape } from "../media-shape.ts";

export type ImageGridShape = "one" | "row" | "hero-top" | "hero-side" | "strip" | "grid";

const WIDE = 1.2;
const TALL = 0.85;
/** Wider than this, a shape is a size in pixels and not a ratio. */
const LARGEST_RATIO = 64;
const SMALLEST_WIDTH = 480;

export const aspectOf = ({ width, height }: MediaShape) => width / height;

/** How so many pictures of these shapes stand together. */
export function imageGridShape(shapes: readonly MediaShape[]): ImageGridShape {
  const first = shapes[0] ? aspectOf(shapes[0]) : 1;
  if (shapes.length < 2) return "one";
  if (shapes.length === 2) return "row";
  if (shapes.length === 3) return first > WIDE ? "hero-top" : "hero-side";
  return shapes.length === 4 && first < TALL ? "strip" : "grid";
}

export interface ImageGridLayout {
  readonly shape: ImageGridShape;
  /** As `grid-template-columns`. */
  readonly columns: string;
  /** The same where there is little room. */
  readonly narrowColumns: string;
  readonly width: string;
}

export function imageGridLayout(shapes: readonly MediaShape[]): ImageGridLayout {
  const shape = imageGridShape(shapes);
  const aspects = shapes.map(aspectOf);
  const columns = {
    one: tracks(1),
    row: tracks(...aspects),
    "hero-top": tracks(1, 1),
    "hero-side": tracks(2, 1),
    strip: tracks(1, 1, 1, 1),
    grid: tracks(1, 1),
  }[shape];
  const narrowColumns = {
    one: columns,
    row: aspects.every((aspect) => aspect > WIDE) ? tracks(1) : columns,
    "hero-top": columns,
    "hero-side": tracks(1, 1),
    strip: tracks(1, 1),
    grid: columns,
  }[shape];
  return { shape, columns, narrowColumns, width: gridWidth(shape, shapes) };
}

/** So wide that the whole is as high as media may be. */
function gridWidth(shape: ImageGridShape, shapes: readonly MediaShape[]): string {
  const aspects = shapes.map(aspectOf);
  const first = aspects[0] ?? 1;
  const factor = {
    one: first,
    grid: first,
    row: aspects.reduce((sum, aspect) => sum + aspect, 0),
    "hero-side": first * 1.5,
    "hero-top": first / 1.5,
    strip: first * 4,
  }[shape];
  const limits = ["100%", `var(--vm-image-max-height) * ${factor.toFixed(4)}`];
  const [only] = shapes;
  // A small picture isn't blown up by much.
  if (shapes.length === 1 && only && only.width > LARGEST_RATIO) {
    limits.push(`${Math.max(only.width, SMALLEST_WIDTH)}px`);
  }
  return `min(${limits.join(", ")})`;
}

const tracks = (...shares: number[]) => shares.map((share) => `minmax(0, ${share}fr)`).join(" ");
