import type { AppGrant, AppTier } from "@velmora/protocol/computer";
import type { ScreenRect, WindowShot } from "./helper/helper-types.ts";

/** What one conversation may do on this computer, and where it is at. It lasts until the app quits. */
export interface ComputerSession {
  /** The desktop's own backend, or the address of a server. */
  readonly backend: string;
  readonly id: string;
  /** By the app's id. */
  readonly grants: Map<string, AppGrant>;
  /** The person let it use the mouse and keyboard. */
  mayControl: boolean;
  /** `control.request` was answered with "ask the person". */
  controlAsked: boolean;
  /** What a card may offer, each app with the most that can be allowed. */
  offered: Map<string, AppTier>;
  /** What the pixels of the latest screenshot mean. */
  frame: ScreenFrame | null;
  elements: readonly ScreenElement[];
  /** The app that it works in, in the background. */
  target: string | null;
  opened: { readonly id: string; readonly at: number } | null;
  /** Of the cursor that macOS draws in a background window. */
  pointer: { readonly window: WindowId; readonly x: number; readonly y: number } | null;
  /** In this turn it used the computer. */
  used: boolean;
  /** In this turn the person held Esc. */
  takenBack: boolean;
  /** The app to bring to the front again once the person has answered. */
  front: string | null;
}

export type WindowId = WindowShot["window"];

export interface ScreenFrame {
  readonly rect: ScreenRect;
  readonly width: number;
  readonly height: number;
  /** For a picture of one window, to which the actions then go. */
  readonly window?: { readonly id: WindowId; readonly app: string; readonly name: string };
}

/** A control in a window's picture, with its middle in the picture's pixels. */
export interface ScreenElement {
  readonly n: number;
  readonly role: string;
  readonly name: string;
  readonly value?: string;
  readonly x: number;
  readonly y: number;
  readonly disabled?: true;
}

export class ComputerSessions {
  readonly #sessions = new Map<string, ComputerSession>();

  get all(): readonly ComputerSession[] {
    return [...this.#sessions.values()];
  }

  of(backend: string, id: string): ComputerSession {
    // Neither holds this character.
    const key = `${backend}\0${id}`;
    const known = this.#sessions.get(key);
    if (known) return known;
    const fresh: ComputerSession = {
      backend,
      id,
      grants: new Map(),
      mayControl: false,
      controlAsked: false,
      offered: new Map(),
      frame: null,
      elements: [],
      target: null,
      opened: null,
      pointer: null,
      used: false,
      takenBack: false,
      front: null,
    };
    this.#sessions.set(key, fresh);
    return fresh;
  }
}
