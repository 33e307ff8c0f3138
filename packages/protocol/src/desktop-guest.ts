/**
 * Pages in the Browser pane. They live in a browser of their own, so a window gets them as pictures
 * and sends back what the person does to them.
 */

export interface GuestState {
  readonly url: string;
  /** The page's title, or else its address. */
  readonly title: string;
  /** The address of its first icon; `browser.favicon` fetches it. */
  readonly icon: string | null;
  readonly loading: boolean;
  readonly canGoBack: boolean;
  /** Why the page didn't load, as the browser names it. */
  readonly error: string | null;
  /** How the pointer looks over the page, as in style sheets. */
  readonly cursor: string;
}

export interface GuestFrame {
  readonly mime: string;
  readonly dataBase64: string;
}

/** In CSS pixels; the scale is the screen's pixels for each. */
export interface GuestSize {
  readonly width: number;
  readonly height: number;
  readonly scale: number;
}

interface Modifiers {
  readonly altKey: boolean;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly shiftKey: boolean;
}

/** The fields are those of the DOM's events; x and y count from the page's upper left corner. */
export type GuestInput =
  | (Modifiers & {
      readonly type: "mousedown" | "mouseup" | "mousemove";
      readonly x: number;
      readonly y: number;
      readonly button: number;
      readonly buttons: number;
      /** How many clicks in a row this is. */
      readonly detail: number;
    })
  | (Modifiers & {
      readonly type: "wheel";
      readonly x: number;
      readonly y: number;
      readonly deltaX: number;
      readonly deltaY: number;
    })
  | (Modifiers & {
      readonly type: "keydown" | "keyup";
      readonly key: string;
      readonly code: string;
      readonly keyCode: number;
      readonly location: number;
      readonly repeat: boolean;
    })
  /** Text that comes from an input method or the clipboard, not from single keys. */
  | { readonly type: "text"; readonly text: string };

/** One tab of the Browser pane. */
export interface BrowserGuest {
  /** Names it in the events of `browser.onOpen` and `browser.onDownloadBlocked`. */
  readonly webContentsId: number;
  load(url: string): void;
  goBack(): void;
  reload(): void;
  /** Null while nobody sees it: it then sends no pictures. */
  resize(size: GuestSize | null): void;
  input(event: GuestInput): void;
  /** What the person selected in the page. */
  selectedText(): Promise<string>;
  onState(handler: (state: GuestState) => void): () => void;
  onFrame(handler: (frame: GuestFrame) => void): () => void;
  close(): void;
}
