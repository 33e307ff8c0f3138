import type { Raster } from "@velmora/core/providers/images/image-raster";
import type { ScreenRect } from "../helper/helper-types.ts";
import type { XServer } from "../x11/x-server.ts";

interface Shape {
  readonly Kind: { readonly Bounding: number; readonly Input: number };
  readonly Op: { readonly Set: number };
  Rectangles(
    op: number,
    kind: number,
    window: number,
    x: number,
    y: number,
    rectangles: readonly (readonly number[])[],
  ): void;
}

const INPUT_OUTPUT = 1;
const Z_PIXMAP = 2;
const STRING = 31;
const WM_CLASS = 67;
const ABOVE = 0;
/** Invisible to the eye; a window can't have no shape at all. */
const HIDDEN: readonly ScreenRect[] = [{ x: 0, y: 0, width: 1, height: 1 }];

/** A window above all others, of any shape, through which clicks go. */
export class OverlayWindow {
  readonly #server: XServer;
  readonly #shape: Shape;
  readonly #id: number;
  readonly #context: number;
  readonly #rectangles: readonly ScreenRect[];

  private constructor(server: XServer, shape: Shape, rectangles: readonly ScreenRect[]) {
    this.#server = server;
    this.#shape = shape;
    this.#rectangles = rectangles;
    this.#id = server.newId();
    this.#context = server.newId();
  }

  static async open(
    server: XServer,
    rect: ScreenRect,
    rectangles: readonly ScreenRect[],
    color: string,
  ): Promise<OverlayWindow> {
    const shape = await server.extension<Shape>("shape");
    const window = new OverlayWindow(server, shape, rectangles);
    const { x, y, width, height } = rect;
    const place = [x, y, width, height, 0, 0, INPUT_OUTPUT, 0];
    // Window managers leave such a window alone, and it never gets the focus.
    const how = { overrideRedirect: 1, backgroundPixel: Number.parseInt(color.slice(1), 16) };
    server.tell("CreateWindow", window.#id, server.root, ...place, how);
    const names = Buffer.from("velmora-overlay\0velmora-overlay\0");
    server.tell("ChangeProperty", 0, window.#id, WM_CLASS, STRING, 8, names);
    server.tell("CreateGC", window.#context, window.#id, {});
    shape.Rectangles(shape.Op.Set, shape.Kind.Input, window.#id, 0, 0, []);
    window.show(true);
    server.tell("MapWindow", window.#id);
    return window;
  }

  /** Takes it off the screen for a moment, and back. */
  show(on: boolean): void {
    const { Op, Kind } = this.#shape;
    const rectangles = (on ? this.#rectangles : HIDDEN).map((one) => [
      one.x,
      one.y,
      one.width,
      one.height,
    ]);
    this.#shape.Rectangles(Op.Set, Kind.Bounding, this.#id, 0, 0, rectangles);
  }

  /** Other windows may have been put above it. */
  raise(): void {
    this.#server.tell("ConfigureWindow", this.#id, { stackMode: ABOVE });
  }

  draw({ width, height, data }: Raster): void {
    const server = this.#server;
    const { root_depth: depth = 24 } = server.display.screen[0] ?? {};
    const pixels = Buffer.from(data);
    // The server has blue first.
    for (let at = 0; at < pixels.length; at += 4) {
      const red = pixels[at] ?? 0;
      pixels[at] = pixels[at + 2] ?? 0;
      pixels[at + 2] = red;
    }
    // As its background the server draws it anew wherever the window was covered.
    const pixmap = server.newId();
    server.tell("CreatePixmap", pixmap, this.#id, depth, width, height);
    const image = [width, height, 0, 0, 0, depth, pixels];
    server.tell("PutImage", Z_PIXMAP, pixmap, this.#context, ...image);
    server.tell("ChangeWindowAttributes", this.#id, { backgroundPixmap: pixmap });
    server.tell("ClearArea", this.#id, 0, 0, width, height, 0);
    server.tell("FreePixmap", pixmap);
  }

  close(): void {
    this.#server.tell("FreeGC", this.#context);
    this.#server.tell("DestroyWindow", this.#id);
  }
}
