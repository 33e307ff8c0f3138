/** Whether the browser extension can be reached, and in which browser. */
export interface BrowserStatus {
  readonly connected: boolean;
  /** Why it can't be, as a sentence. */
  readonly problem?: string;
  readonly browser?: string;
  readonly extensionVersion?: string;
  /** How it types and clicks: as a person would, or from within the page. */
  readonly input?: "trusted" | "page";
  readonly others?: readonly { readonly browser: string; readonly extensionVersion: string }[];
  readonly installIds?: readonly string[];
}
