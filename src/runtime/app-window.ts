import type { Rectangle } from "./displays.ts";

/** A picture of a window's page. */
export interface PageCapture {
  readonly width: number;
  readonly height: number;
  /** As PNG in base64, scaled by the factor. */
  png(scale: number): Promise<string>;
}

export interface PageGone {
  readonly reason: string;
  readonly exitCode: number;
}

export type WindowState = "normal" | "minimized" | "maximized" | "fullscreen";

/** One of the app's own windows, with the page that it shows. */
export interface AppWindow {
  /** Above zero, and never used again. */
  readonly id: number;
  readonly isClosed: boolean;
  show(): Promise<void>;
  /** Restores it when minimised, and brings it forward. */
  focus(): Promise<void>;
  /** Over the windows of other programs, where the system can do that. */
  keepOnTop(): Promise<void>;
  minimize(): Promise<void>;
  state(): Promise<WindowState>;
  setState(state: WindowState): Promise<void>;
  toggleFullScreen(): Promise<void>;
  /** Does a standard command in the field that has the focus. */
  edit(command: "undo" | "redo" | "cut" | "copy" | "paste" | "selectAll"): Promise<void>;
  /** For what the browser itself does on a key, where the system lets programs press keys. */
  pressKey(key: string): Promise<void>;
  close(): void;
  reload(): Promise<void>;
  /** Goes to another place of the same page. */
  setHash(hash: string): Promise<void>;
  bounds(): Promise<Rectangle>;
  setBounds(bounds: Partial<Rectangle>): Promise<void>;
  setBackground(color: string): Promise<void>;
  capture(): Promise<PageCapture | null>;
  /** Sends to the bridge of its page. */
  send(channel: string, ...values: readonly unknown[]): void;
  /** Each function that listens returns the one that ends it. */
  /** Its page makes way for another document, as at a reload. */
  onNavigate(listener: () => void): () => void;
  onPageGone(listener: (gone: PageGone) => void): () => void;
  onClose(listener: () => void): () => void;
}
