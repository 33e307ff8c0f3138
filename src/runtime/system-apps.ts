/** The person's other programs: the browser, the file manager. */
export interface SystemApps {
  /** For `http:`, `https:` and the system's own settings addresses. */
  openExternal(url: string): Promise<void>;
  /** Fails with the system's reason. */
  openPath(path: string): Promise<void>;
  /** Selected in the file manager. */
  reveal(path: string): Promise<void>;
}
