import { canvasPng } from "../image/image-as-png.ts";
import type { MediaShape } from "../media-shape.ts";
import type { Point } from "./mask-geometry.ts";

export interface Stroke {
  readonly erase: boolean;
  readonly diameter: number;
  readonly points: readonly Point[];
}

const MAX_UNDO_STROKES = 100;

/**
 * What the person painted on a picture, stroke by stroke. Strokes that are too old to be undone are kept
 * as pixels only.
 */
export class MaskPainting {
  readonly size: MediaShape;
  readonly #baked: CanvasRenderingContext2D;
  readonly #mask: CanvasRenderingContext2D;
  #strokes: readonly Stroke[] = [];

  constructor(size: MediaShape) {
    this.size = size;
    this.#baked = emptyCanvas(size);
    this.#mask = emptyCanvas(size);
  }

  /** With white where something is painted, and nothing elsewhere. */
  get canvas(): HTMLCanvasElement {
    return this.#mask.canvas;
  }

  get undoable(): number {
    return this.#strokes.length;
  }

  /** A part of a stroke that is still under way, so that it can be seen. */
  draw(stroke: Stroke): void {
    drawStroke(this.#mask, stroke);
  }

  /** A stroke that was drawn whole. */
  add(stroke: Stroke): void {
    const all = [...this.#strokes, stroke];
    for (const old of all.slice(0, -MAX_UNDO_STROKES)) drawStroke(this.#baked, old);
    this.#strokes = all.slice(-MAX_UNDO_STROKES);
  }

  undo(): void {
    this.#strokes = this.#strokes.slice(0, -1);
    this.#redraw();
  }

  clear(): void {
    this.#strokes = [];
    clearCanvas(this.#baked);
    this.#redraw();
  }

  /** White where the picture is to change and black elsewhere, and whether there is any white. */
  async png(): Promise<{ isEmpty: boolean; file: Blob | null }> {
    const { width, height } = this.size;
    const context = emptyCanvas(this.size);
    context.fillStyle = "black";
    context.fillRect(0, 0, width, height);
    context.drawImage(this.canvas, 0, 0);
    const image = context.getImageData(0, 0, width, height);
    if (thresholdMask(image.data) === 0) return { isEmpty: true, file: null };
    context.putImageData(image, 0, 0);
    return { isEmpty: false, file: await canvasPng(context.canvas) };
  }

  #redraw(): void {
    clearCanvas(this.#mask);
    this.#mask.drawImage(this.#baked.canvas, 0, 0);
    for (const stroke of this.#strokes) drawStroke(this.#mask, stroke);
  }
}

/** Makes every pixel white or black. Returns the share of white ones. */
export function thresholdMask(pixels: Uint8ClampedArray): number {
  let white = 0;
  // Plain reads: a mask may have 16 million pixels.
  for (let at = 0; at < pixels.length; at += 4) {
    const sum = (pixels[at] ?? 0) + (pixels[at + 1] ?? 0) + (pixels[at + 2] ?? 0);
    const isWhite = ((sum / 3) * (pixels[at + 3] ?? 0)) / 255 >= 128;
    const value = isWhite ? 255 : 0;
    pixels[at] = value;
    pixels[at + 1] = value;
    pixels[at + 2] = value;
    pixels[at + 3] = 255;
    if (isWhite) white++;
  }
  return white / (pixels.length / 4);
}

function drawStroke(context: CanvasRenderingContext2D, { erase, diameter, points }: Stroke): void {
  const [first, ...rest] = points;
  if (!first) return;
  context.globalCompositeOperation = erase ? "destination-out" : "source-over";
  context.fillStyle = "white";
  context.strokeStyle = "white";
  context.lineWidth = diameter;
  context.lineCap = "round";
  context.lineJoin = "round";
  context.beginPath();
  if (rest.length === 0) {
    context.arc(first.x, first.y, diameter / 2, 0, 2 * Math.PI);
    context.fill();
  } else {
    context.moveTo(first.x, first.y);
    for (const { x, y } of rest) context.lineTo(x, y);
    context.stroke();
  }
  context.globalCompositeOperation = "source-over";
}

function emptyCanvas({ width, height }: MediaShape): CanvasRenderingContext2D {
  const canvas = document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext("2d");
  if (!context) throw new Error("This browser can't draw here.");
  return context;
}

const clearCanvas = (context: CanvasRenderingContext2D) =>
  context.clearRect(0, 0, context.canvas.width, context.canvas.height);
