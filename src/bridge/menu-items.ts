/** The application menu, as the page draws it. */
export interface Menu {
  readonly label: string;
  /** Null is a line between two groups. */
  readonly items: readonly (MenuItem | null)[];
}

export interface MenuItem {
  readonly label: string;
  /** What the shell does when the person picks it. */
  readonly action: string;
  /** The key that does the same, as bindings are written. */
  readonly binding: string | null;
  /** The key as people read it. */
  readonly keys: string;
  /** The browser acts on the key by itself. */
  readonly isNative: boolean;
}
