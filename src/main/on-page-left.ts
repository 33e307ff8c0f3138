import type { AppWindow } from "../runtime/app-window.ts";

/** What lives as long as a window's page needs of the window. */
export type PageOwner = Pick<AppWindow, "onNavigate" | "onPageGone" | "onClose">;

/** Calls back each time the window's page ends: by a reload, a crash, or with the window. */
export function onPageLeft(window: PageOwner, listener: () => void): void {
  window.onNavigate(listener);
  window.onPageGone(listener);
  window.onClose(listener);
}
