/**
 * Describes the computer's screens and the function that lists them. A width of 1000 at scale 1.5
 * covers 1500 screen pixels.
 */
export interface Rectangle {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** In device-independent pixels. */
export interface Display {
  readonly id: string;
  readonly name: string;
  readonly bounds: Rectangle;
  /** Screen pixels for each. */
  readonly scale: number;
  readonly refreshHz?: number;
  readonly isPrimary: boolean;
}

export type ListDisplays = () => Promise<readonly Display[]>;
