/*
 * Turns the times of the latest typing signals into names, and renders again when the oldest one
 * still counted runs out.
 */
import { useEffect, useState } from "react";
import { type SessionState, typingTtlMs } from "../session-state.ts";
import type { CoopView } from "./coop-view.ts";

/** The names of the others who type right now. */
export function useTypingNames(typing: SessionState["typing"], view: CoopView): string[] {
  const [now, setNow] = useState(() => Date.now());
  // A signal that came after the last look counts too.
  const current = Math.max(now, ...Object.values(typing ?? {}));
  const fresh = Object.entries(typing ?? {}).filter(
    ([id, at]) => id !== view.me && current - at < typingTtlMs,
  );
  const firstToLapse = fresh.length ? Math.min(...fresh.map(([, at]) => at)) + typingTtlMs : null;

  useEffect(() => {
    if (firstToLapse === null) return;
    // The 20 ms carry `now` past the lapse. Were it still short of it, `firstToLapse` would stay
    // the same, the effect wouldn't run again, and the name would remain.
    const timer = setTimeout(() => setNow(Date.now()), firstToLapse - Date.now() + 20);
    return () => clearTimeout(timer);
  }, [firstToLapse]);

  // Stands after the hooks, which have to run in the same order on every render.
  if (!view.shared) return [];
  return fresh
    .map(([id]) => view.person(id))
    .filter(({ left }) => !left)
    .map(({ name }) => name);
}
