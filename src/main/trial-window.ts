import { Listeners } from "@velmora/core/listeners";
import type { AppWindow } from "../runtime/app-window.ts";

let lastId = 0;

/** For tests: a window that nobody sees, whose page reloads when told to. */
export function trialWindow() {
  const navigations = new Listeners<void>();
  const closings = new Listeners<void>();
  const sent: unknown[][] = [];
  // Methods that aren't given here are undefined, in spite of the cast below.
  const window: Partial<AppWindow> = {
    id: ++lastId,
    isClosed: false,
    send: (...message) => void sent.push(message),
    onNavigate: (listener) => navigations.add(listener),
    onPageGone: () => () => {},
    onClose: (listener) => closings.add(listener),
  };
  const controls = { sent, navigate: () => navigations.tell(), closed: () => closings.tell() };
  return Object.assign(window as AppWindow, controls);
}
