/** The tab in which the person worked last, where the app starts the next time. */
import type { Mode } from "@velmora/protocol/settings";

/** Tasks live beside the chats. */
export type LastTab = "chat" | "code";

export const lastTabKey = "velmora.lastTab";

export const lastTabOf = (tab: Mode): LastTab => (tab === "code" ? "code" : "chat");

// Without storage the app starts with the chats.
export function readLastTab(): LastTab {
  try {
    return localStorage.getItem(lastTabKey) === "code" ? "code" : "chat";
  } catch {
    return "chat";
  }
}

export function writeLastTab(tab: LastTab): void {
  try {
    localStorage.setItem(lastTabKey, tab);
  } catch {}
}

/** Where a window goes that was opened without saying where; null when its address does say. */
export function lastTabRedirect(hash: string, tab: LastTab): string | null {
  const bare = /^#?\/?(\?.*)?$/s.exec(hash);
  return tab === "code" && bare ? `#/code${bare[1] ?? ""}` : null;
}
