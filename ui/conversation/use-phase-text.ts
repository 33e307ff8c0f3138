/*
 * Turns a run's phase into a text that moves on through the phase's list as timers fire, and
 * starts over with the next phase.
 */
import type { RunPhase } from "@velmora/protocol/domain";
import { useEffect, useState } from "react";
import { PHASE_TEXTS } from "./phase-texts.ts";

/** What to say about a phase, and something else once it lasts longer than people expect. */
export function usePhaseText(phase: RunPhase | null): string | null {
  const [reached, setReached] = useState<{ phase: RunPhase | null; step: number }>({
    phase,
    step: 0,
  });
  useEffect(() => {
    if (!phase) return;
    // The first text shows at once and needs no timer. `slice(1)` shifts the indexes, so `index +
    // 1` points into the full list again. All timers start together, so `after` counts seconds
    // from the start of the phase.
    const timers = PHASE_TEXTS[phase]
      .slice(1)
      .map(({ after }, index) =>
        setTimeout(() => setReached({ phase, step: index + 1 }), after * 1000),
      );
    return () => {
      for (const timer of timers) clearTimeout(timer);
      setReached({ phase: null, step: 0 });
    };
  }, [phase]);

  if (!phase) return null;
  const texts = PHASE_TEXTS[phase];
  // Right after a change of phase, `reached` still holds the old one; its step must not pick a
  // late text of the new phase.
  const step = reached.phase === phase ? reached.step : 0;
  return (texts[step] ?? texts[0]).text;
}
