/** A side panel's line to the backend. */
export interface PanelLink {
  post(message: unknown): void;
  close(): void;
}

/** What the shell does for the side panels of a browser. */
export interface PanelShell {
  /**
   * Links a panel to the backend; a text says why it can't. `deliver` gets what the backend sends,
   * and `ended` is called when the backend goes away.
   */
  openPanel(deliver: (message: unknown) => void, ended: () => void): PanelLink | string;
  /** Brings the app forward, at a conversation or a settings page. */
  reveal(place: { readonly session?: string; readonly settings?: string }): void;
  /** A whole stored file; null when there is none. */
  readBlob(sha256: string): Promise<PanelBlob | null>;
  /** Where panels find the pages that run artifacts; null when there are none. */
  artifactBase(): Promise<string | null>;
}

export interface PanelBlob {
  readonly mime: string;
  readonly bytes: Uint8Array;
}
