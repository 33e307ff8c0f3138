import { useSyncExternalStore } from "react";
import { createStore } from "zustand/vanilla";

const KEEP_AWAKE_KEY = "velmora.keepAwake";

function readKeepAwake(): readonly string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(KEEP_AWAKE_KEY) ?? "[]");
    return Array.isArray(stored) ? stored.filter((id) => typeof id === "string") : [];
  } catch {
    return [];
  }
}

function writeKeepAwake(sessions: readonly string[]): void {
  try {
    if (sessions.length > 0) localStorage.setItem(KEEP_AWAKE_KEY, JSON.stringify(sessions));
    else localStorage.removeItem(KEEP_AWAKE_KEY);
  } catch {
    // The choice holds for as long as the window.
  }
}

const store = createStore<readonly string[]>(() => readKeepAwake());

/** The sessions that keep this computer awake while they run; all windows of the app share them. */
export const keepAwake = {
  set(sessionId: string, on: boolean): void {
    const others = store.getState().filter((id) => id !== sessionId);
    const sessions = on ? [...others, sessionId] : others;
    store.setState(sessions, true);
    writeKeepAwake(sessions);
  },
  /** Takes over what another window changed. */
  onStorage({ key }: StorageEvent): void {
    if (key === KEEP_AWAKE_KEY || key === null) store.setState(readKeepAwake(), true);
  },
};

export const useKeptAwake = () => useSyncExternalStore(store.subscribe, store.getState);
