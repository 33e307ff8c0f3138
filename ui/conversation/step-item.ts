/*
 * Turns a part of a message into the item that a transcript draws as a step. A tool call is joined
 * by its id with its result and with the live output and progress, so the call and its result may
 * stand in different messages. Nothing is kept between calls: the item is derived from the
 * arguments alone.
 */
import type { Message, ToolResultPart } from "@velmora/protocol/messages";
import type { SessionState } from "./session-state.ts";
import type { PartRef, StepItem } from "./transcript-types.ts";

export interface LiveTurn
  extends Pick<SessionState, "streamingMessageId" | "toolOutput" | "toolProgress"> {
  /** The agent works or waits, and this is the newest turn. */
  readonly busy: boolean;
}

/** A part that is shown as a step, with what is known of it right now. */
export function toStepItem(
  ref: PartRef,
  results: ReadonlyMap<string, ToolResultPart>,
  live: LiveTurn,
): StepItem {
  const { key, message, part } = ref;
  if (part.type === "tool_call") {
    const result = results.get(part.id);
    // A call without a result counts as running only while the turn is busy, so one that was cut
    // off stops showing as running.
    return {
      kind: "tool",
      key,
      call: part,
      result,
      running: live.busy && !result,
      since: message.createdAt,
      output: live.toolOutput[part.id],
      progress: live.toolProgress[part.id],
    };
  }
  if (part.type === "context" && part.notice) return { kind: "notice", key, notice: part.notice };
  const text = part.type === "thinking" ? part.text : "";
  return { kind: "thinking", key, text, active: isStreamingTail(ref, live.streamingMessageId) };
}

export function isStreamingTail(
  { message, index }: PartRef,
  streamingMessageId: string | null,
): boolean {
  return message.id === streamingMessageId && index === message.parts.length - 1;
}

export function toolResultsByCallId(messages: readonly Message[]): Map<string, ToolResultPart> {
  const results = messages
    .flatMap(({ parts }) => parts)
    .filter((part) => part.type === "tool_result");
  // If a call id comes twice, the later result wins.
  return new Map(results.map((result) => [result.callId, result]));
}
