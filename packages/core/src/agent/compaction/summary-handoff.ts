import type { Message } from "@velmora/protocol/messages";
import { leaveOut } from "./summary-transcript.ts";

/**
 * The handoff is the part of a summary that isn't summarized again: each compaction passes it on to
 * the next. Stored summaries end with it, below this heading.
 */
const HANDOFF_HEADING = "### Handoff (kept from summary to summary)";
const HANDOFF_MAX_CHARS = 6_000;

export interface SummaryAnswer {
  readonly summary: string;
  readonly handoff: string | null;
}

/** Takes the handoff out of what the summarizing model wrote. */
export function splitHandoff(answer: string): SummaryAnswer {
  const section = /<handoff>([\s\S]*?)<\/handoff>/gi;
  const last = [...answer.matchAll(section)].at(-1)?.[1];
  if (last === undefined) {
    // The output limit may have cut an open one: the earlier handoff is better than half a new one.
    const [summary = ""] = answer.split(/<handoff>/i, 1);
    return { summary: summary.trim(), handoff: null };
  }
  // Its headings have to stand below its own.
  const handoff = last.replace(/^#{1,6}[ \t]+/gm, "#### ").trim();
  return {
    summary: answer.replace(section, "").trim(),
    handoff: leaveOut(handoff, HANDOFF_MAX_CHARS) || null,
  };
}

/** Reads the handoff back out of a stored summary. */
export function handoffOf(message: Message | undefined): string | null {
  if (message?.kind !== "compaction_summary") return null;
  const text = message.parts.find((part) => part.type === "text")?.text ?? "";
  const start = text.indexOf(HANDOFF_HEADING);
  if (start === -1) return null;
  return text.slice(start + HANDOFF_HEADING.length).trim() || null;
}

export const renderHandoff = (handoff: string): string => `${HANDOFF_HEADING}\n\n${handoff}`;

export const handoffForSummarizer = (handoff: string): string =>
  `### Handoff of the earlier summary (keep its entries unless the person changed them or they were done)\n${handoff}`;
