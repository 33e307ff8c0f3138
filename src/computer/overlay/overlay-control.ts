/** Shows the person that the agent has their mouse and keyboard, and how to take them back. */
export interface OverlayControl {
  show(): void;
  hide(): void;
  /** Whether the agent waits while the person uses the computer. */
  paused(on: boolean): void;
  esc(phase: EscPhase): void;
  /** Where pictures of the screen would show it: takes it out of them, and back. */
  capturing?(on: boolean): Promise<void>;
}

/** Esc went down, up too early, or was held long enough. */
export type EscPhase = "down" | "up" | "stopped";

/** For runs that nobody watches. */
export const inertOverlay: OverlayControl = {
  show: () => {},
  hide: () => {},
  paused: () => {},
  esc: () => {},
};
