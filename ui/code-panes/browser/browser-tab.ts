/** One page of the Browser pane. */
export interface BrowserTab {
  /** Never used again in the same pane. */
  readonly id: number;
  /** What the address field shows. */
  readonly url: string;
  /** Where the tab's page was opened; null for a blank tab. */
  readonly page: string | null;
  /** Where it is now, whatever the person types meanwhile. */
  readonly location: string | null;
  readonly title: string;
  /** A `data:` address. */
  readonly favicon: string | null;
  readonly loading: boolean;
  readonly canGoBack: boolean;
  readonly error: string | null;
}

export const maxBrowserTabs = 20;

export const newBrowserTab = (id: number, address?: string): BrowserTab => ({
  id,
  url: address ?? "",
  page: address ?? null,
  location: address ?? null,
  title: address ?? "New tab",
  favicon: null,
  loading: address !== undefined,
  canGoBack: false,
  error: null,
});

/** What changes when a tab goes to an address. */
export const goingTo = (url: string) => ({ url, error: null, loading: true });
