/*
 * Puts a thin frame window around each display and a small pill with text and a progress ring on
 * the primary one, all over one X connection. Opening connects, lists the displays and makes the
 * windows; only then does the constructor start the raising timer and draw the pill for the first
 * time. Later calls change one shared pill state, and each change paints a new picture that is
 * dropped if the state has moved on meanwhile. Closing ends the timers, the windows and the
 * connection together.
 */
import { messageOf } from "@velmora/core/message-of";
import { drawSvg } from "@velmora/core/providers/images/draw-svg";
import type { HelperDisplay } from "../helper/helper-types.ts";
import { listDisplays } from "../x11/displays.ts";
import { XServer } from "../x11/x-server.ts";
import type { EscPhase } from "./overlay-control.ts";
import { OverlayWindow } from "./overlay-window.ts";
import { ACCENT, PILL, type PillState, pillPicture } from "./pill-picture.ts";
import { frameShape, roundedShape } from "./window-shapes.ts";

const EDGE = 5;
const BELOW_PANEL = 10;
const HOLD_MS = 1000;
const REDRAW_MS = 30;
const RAISE_MS = 500;

const WORKING: PillState = {
  title: "Velmora is using your computer",
  hint: "Hold Esc to stop",
  held: 0,
};
const WAITING_TITLE = "Waiting while you use your computer";
/**
 * Compared by identity, so it has to stay this one object: a copy with the same fields wouldn't
 * count as stopped.
 */
const STOPPED: PillState = { title: "Stopped", hint: "You have your computer back", held: 1 };

/** The windows of one time that the agent has the mouse and keyboard. */
export class OverlayWindows {
  readonly #server: XServer;
  readonly #windows: readonly OverlayWindow[];
  readonly #pill: OverlayWindow;
  readonly #raising: NodeJS.Timeout;
  #state = WORKING;
  #holding: NodeJS.Timeout | null = null;

  private constructor(server: XServer, frames: readonly OverlayWindow[], pill: OverlayWindow) {
    this.#server = server;
    this.#pill = pill;
    // The pill comes last, so that raising them in this order leaves it above the frames.
    this.#windows = [...frames, pill];
    this.#raising = setInterval(() => this.#raise(), RAISE_MS);
    this.#draw({});
  }

  static async open(): Promise<OverlayWindows> {
    const server = await XServer.connect();
    const displays = await listDisplays(server);
    const frames = await Promise.all(
      displays.map((display) => {
        const shape = frameShape(display.width, display.height, EDGE);
        return OverlayWindow.open(server, display, shape, ACCENT);
      }),
    );
    const primary = displays.find((display) => display.primary);
    const { width, height, radius } = PILL;
    const place = { ...(await pillPlace(server, primary)), width, height };
    const shape = roundedShape(width, height, radius);
    return new OverlayWindows(
      server,
      frames,
      await OverlayWindow.open(server, place, shape, "#1C1B19"),
    );
  }

  paused(on: boolean): void {
    // Once stopped, a late pause or resume must not replace the closing words.
    if (this.#state !== STOPPED) this.#draw({ title: on ? WAITING_TITLE : WORKING.title });
  }

  esc(phase: EscPhase): void {
    // Each phase first ends the running count, so a repeated "down" starts again from zero and no
    // tick paints over what follows.
    if (this.#holding) clearInterval(this.#holding);
    this.#holding = null;
    if (phase === "up") this.#draw({ held: 0 });
    if (phase === "stopped") this.#draw(STOPPED);
    if (phase !== "down") return;
    const since = performance.now();
    this.#holding = setInterval(() => {
      // After 250 ms the ring is a quarter full; a late tick can't push it past 1. A full ring
      // stops nothing by itself: that takes the "stopped" phase.
      this.#draw({ held: Math.min(1, (performance.now() - since) / HOLD_MS) });
    }, REDRAW_MS);
  }

  async visible(on: boolean): Promise<void> {
    for (const window of this.#windows) window.show(on);
    await this.#server.sync();
  }

  close(): void {
    clearInterval(this.#raising);
    if (this.#holding) clearInterval(this.#holding);
    for (const window of this.#windows) window.close();
    this.#server.close();
  }

  #raise(): void {
    for (const window of this.#windows) window.raise();
  }

  #draw(change: Partial<PillState>): void {
    // Spreading makes a new object for each change, by which a finished picture knows whether it
    // is still wanted. STOPPED is kept as it is for the check in paused.
    const state = change === STOPPED ? STOPPED : { ...this.#state, ...change };
    this.#state = state;
    drawSvg(pillPicture(state)).then(
      (picture) => {
        // A later state may have been drawn sooner.
        if (this.#state === state) this.#pill.draw(picture);
      },
      (error) => console.warn("The overlay couldn’t be drawn:", messageOf(error)),
    );
  }
}

/** In the middle of the first display, below a panel at its top. */
async function pillPlace(server: XServer, display: HelperDisplay | undefined) {
  const { x, y, width } = display ?? { x: 0, y: 0, width: PILL.width };
  const workArea = await server.property(server.root, "_NET_WORKAREA");
  // The work area starts with x and y as 32-bit numbers, so y sits at byte 4. Under a 32 pixel
  // panel, a 1920 wide display at 0, 0 gets its pill at x 810, y 42.
  const top = workArea.length >= 8 ? workArea.readUInt32LE(4) : 0;
  return { x: x + Math.round((width - PILL.width) / 2), y: Math.max(y, top) + BELOW_PANEL };
}
