import {
  encodeJpeg,
  encodePng,
  type Raster,
  reduce,
} from "@velmora/core/providers/images/image-raster";
import type { HelperShot, ScreenRect, ShotFormat } from "../helper/helper-types.ts";
import type { XServer } from "../x11/x-server.ts";
import type { ScreenWindow } from "./screen-windows.ts";

interface Composite {
  readonly Redirect: { readonly Automatic: number };
  RedirectSubwindows(window: number, how: number): void;
  NameWindowPixmap(window: number, pixmap: number): void;
}

const Z_PIXMAP = 2;
const ALL_PLANES = 0xffffffff;
const WITH_ALPHA = 32;
/** Where there is no window that may be seen. */
const BACKGROUND = 0xff303030;

/**
 * Pictures made of single windows, each as its app draws it. What covers a window is never in them,
 * so an app that may not be seen can't be in a picture by accident.
 */
export class Pictures {
  readonly #server: XServer;
  readonly #composite: Composite;

  private constructor(server: XServer, composite: Composite) {
    this.#server = server;
    this.#composite = composite;
  }

  static async open(server: XServer): Promise<Pictures> {
    const composite = await server.extension<Composite>("composite");
    // From now on the server keeps each window's picture whole, also where others cover it.
    composite.RedirectSubwindows(server.root, composite.Redirect.Automatic);
    return new Pictures(server, composite);
  }

  async take(
    rect: ScreenRect,
    windows: readonly ScreenWindow[],
    { maxWidth, maxHeight, format, quality = 0.8 }: ShotFormat,
  ): Promise<HelperShot> {
    const area = {
      x: Math.round(rect.x),
      y: Math.round(rect.y),
      width: Math.max(1, Math.round(rect.width)),
      height: Math.max(1, Math.round(rect.height)),
    };
    const pixels = new Uint32Array(area.width * area.height).fill(BACKGROUND);
    for (const window of windows) await this.#draw(window, area, pixels);
    const whole: Raster = { ...area, data: new Uint8Array(pixels.buffer) };
    const scale = Math.min(1, maxWidth / area.width, maxHeight / area.height);
    const width = Math.max(1, Math.floor(area.width * scale));
    const height = Math.max(1, Math.floor(area.height * scale));
    const picture = scale < 1 ? reduce(whole, width, height) : whole;
    const bytes =
      format === "png"
        ? await encodePng(picture)
        : await encodeJpeg(picture, Math.round(quality * 100));
    const data = Buffer.from(bytes).toString("base64");
    return { data, mime: `image/${format}`, width, height, rect: area };
  }

  async #draw(window: ScreenWindow, area: ScreenRect, pixels: Uint32Array): Promise<void> {
    const { rect } = window;
    const left = Math.max(rect.x, area.x);
    const top = Math.max(rect.y, area.y);
    const right = Math.min(rect.x + rect.width, area.x + area.width);
    const bottom = Math.min(rect.y + rect.height, area.y + area.height);
    const [width, height] = [right - left, bottom - top];
    if (width <= 0 || height <= 0) return;
    const image = await this.#read(window, left - rect.x, top - rect.y, width, height);
    if (!image) return;
    for (let y = 0; y < height; y += 1) {
      let from = y * width;
      let to = (top - area.y + y) * area.width + left - area.x;
      for (let x = 0; x < width; x += 1, from += 1, to += 1) {
        const color = image.colors[from] ?? 0;
        pixels[to] = image.hasAlpha ? over(color, pixels[to] ?? 0) : swapped(color) | OPAQUE;
      }
    }
  }

  /** Null for a window that has gone meanwhile. */
  async #read(window: ScreenWindow, x: number, y: number, width: number, height: number) {
    const server = this.#server;
    const pixmap = server.newId();
    try {
      this.#composite.NameWindowPixmap(window.id, pixmap);
      const { depth } = await server.ask("GetGeometry", pixmap);
      const image = [Z_PIXMAP, pixmap, x, y, width, height, ALL_PLANES];
      const { data } = await server.ask("GetImage", ...image);
      // A copy, since 32-bit words must begin at a multiple of four.
      const colors = new Uint32Array(new Uint8Array(data).buffer, 0, width * height);
      return { colors, hasAlpha: depth === WITH_ALPHA };
    } catch {
      return null;
    } finally {
      server.tell("FreePixmap", pixmap);
    }
  }
}

const OPAQUE = 0xff000000;

/** From the server's order of red and blue to that of pictures. */
const swapped = (color: number) =>
  ((color & 0xff) << 16) | (color & 0xff00) | ((color >>> 16) & 0xff);

/** Lays a color, which is already multiplied by its alpha, over what is below it. */
function over(color: number, below: number): number {
  const rest = 255 - (color >>> 24);
  if (rest === 0) return swapped(color) | OPAQUE;
  const own = swapped(color);
  let result = OPAQUE;
  for (const shift of [0, 8, 16]) {
    const mixed = ((own >>> shift) & 0xff) + (((below >>> shift) & 0xff) * rest) / 255;
    result |= Math.min(255, Math.round(mixed)) << shift;
  }
  return result;
}
