import type { HelperDisplay } from "./helper/helper-types.ts";

/** The app's own windows, which must not be in the agent's way. */
export interface ShellWindows {
  /** Steps aside on the display, or on all of them. */
  hide(display: HelperDisplay | null): Promise<void>;
  restore(): Promise<void>;
  /** Moves them to another display. False when there is none. */
  moveAway(display: HelperDisplay): Promise<boolean>;
  moveBack(): Promise<void>;
  /** Draws the person's eye to the app. */
  attention(message: string): void;
  focus(): Promise<void>;
}
