import { createContext } from "react";

export type TranscriptView = "normal" | "thinking" | "verbose";

export const TRANSCRIPT_VIEW_OPTIONS: readonly { value: TranscriptView; label: string }[] = [
  { value: "normal", label: "Normal" },
  { value: "thinking", label: "Thinking" },
  { value: "verbose", label: "Verbose" },
];

/** How much of the agent's work the transcript shows. */
export const TranscriptViewContext = createContext<TranscriptView>("normal");
