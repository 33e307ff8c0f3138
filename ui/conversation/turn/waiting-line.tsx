/*
 * Draws what shows during a wait: dots alone, or dots with a text about the phase beside them.
 * That text comes from `usePhaseText`, so it can change while the phase stays the same.
 */
import type { RunPhase } from "@velmora/protocol/domain";
import type { ReactNode } from "react";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import { PhaseText } from "../phase-text.tsx";
import { usePhaseText } from "../use-phase-text.ts";
import { lineBlockAttrs } from "./block-spacing.ts";

/** Dots and what they wait for. */
export function DotsLine({ children }: { children: ReactNode }) {
  return (
    <div {...lineBlockAttrs} className="flex items-center gap-2 text-secondary">
      <ThinkingDots />
      {children}
    </div>
  );
}

export function WaitingLine({ label, phase }: { label: string; phase: RunPhase | null }) {
  const text = usePhaseText(phase);
  // Without a text the dots alone carry `label`; with one, `label` is not used.
  if (!text) return <ThinkingDots label={label} />;
  return (
    <DotsLine>
      <PhaseText text={text} />
    </DotsLine>
  );
}
