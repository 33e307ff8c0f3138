/*
 * Holds the texts for each phase of a run, with the seconds from which each of them applies. The
 * lists start at 0 and rise, so the text that fits is the last one whose `after` has been reached.
 */
import type { RunPhase } from "@velmora/protocol/domain";

interface TimedText {
  /** How many seconds a phase has to last before the text says what is going on. */
  readonly after: number;
  /**
   * Has no closing mark of its own, as `PhaseText` puts "…" after what it shows.
   */
  readonly text: string;
}

/**
 * A new `RunPhase` without texts fails the type check, and so does an empty list. After 130
 * seconds of thinking, 120 is reached but 600 isn't, so the second text applies.
 */
export const PHASE_TEXTS: Readonly<Record<RunPhase, readonly [TimedText, ...TimedText[]]>> = {
  retrying: [{ after: 0, text: "Waiting to reconnect" }],
  thinking: [
    { after: 0, text: "Thinking" },
    { after: 120, text: "Still thinking, a high effort setting can take a few minutes" },
    { after: 600, text: "Still thinking, this is taking much longer than usual" },
  ],
  quiet: [
    { after: 0, text: "No output for a minute, it may be writing a long call" },
    { after: 120, text: "Still no output, the model may have stalled. Stop ends the turn" },
    { after: 600, text: "No output for ten minutes, the model has probably stalled" },
  ],
  loading: [
    { after: 0, text: "Loading the model" },
    { after: 20, text: "Still loading the model, a large one takes a while" },
    { after: 60, text: "Still loading, this is taking longer than usual" },
  ],
  reading: [
    { after: 0, text: "Reading the conversation" },
    { after: 20, text: "Still reading, a long conversation takes a while" },
    { after: 60, text: "Still reading, this is taking longer than usual" },
  ],
  waking: [
    { after: 0, text: "Waking your codespace" },
    { after: 30, text: "Still waking it, a codespace can take a minute" },
    { after: 90, text: "Still waking it, this is taking longer than usual" },
  ],
};
