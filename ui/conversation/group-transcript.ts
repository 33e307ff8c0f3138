import type { ContextPart, Message } from "@velmora/protocol/messages";
import type { TranscriptGroup } from "./transcript-types.ts";

/** Cuts the branch into what is shown as one: a person's message, a whole turn, or a summary. */
export function groupTranscript(messages: readonly Message[]): TranscriptGroup[] {
  const groups: (TranscriptGroup | { kind: "assistant"; messages: Message[] })[] = [];
  for (const message of messages) {
    const last = groups.at(-1);
    const turn = last?.kind === "assistant" ? (last.messages as Message[]) : null;
    if (message.kind === "compaction_summary") groups.push({ kind: "compaction", message });
    else if (message.role === "user" && !(turn && agentNoticePart(message)))
      groups.push({ kind: "user", message });
    else if (turn) turn.push(message);
    else groups.push({ kind: "assistant", messages: [message] });
  }
  return groups;
}

/** What a sub-agent reported or another session sent, when the message holds nothing else. */
export function agentNoticePart(message: Message): ContextPart | undefined {
  if (message.role !== "user") return undefined;
  const notes = message.parts.filter((part) => part.type === "context");
  if (notes.length !== message.parts.length) return undefined;
  return notes.find(({ notice }) => notice?.kind === "message" || notice?.kind === "agent");
}
