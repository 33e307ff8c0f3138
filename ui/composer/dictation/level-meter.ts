/*
 * Keeps a sliding window of 48 loudness levels in a store outside React, which components follow
 * through `useLevels`.
 */
import { useSyncExternalStore } from "react";
import { createStore } from "zustand/vanilla";

const LEVEL_HISTORY = 48;
const silence: readonly number[] = Array(LEVEL_HISTORY).fill(0);

/** How loud the microphone was lately, the newest level last. */
export function createLevelMeter() {
  const store = createStore<readonly number[]>(() => silence);
  return {
    store,
    // Drops the oldest level for each new one. `true` replaces the state; merging would turn the
    // array into a plain object.
    push: (level: number) => store.setState((levels) => [...levels.slice(1), level], true),
    reset: () => store.setState(silence, true),
  };
}

export type LevelMeter = ReturnType<typeof createLevelMeter>;

export const useLevels = ({ store }: LevelMeter) =>
  useSyncExternalStore(store.subscribe, store.getState);
