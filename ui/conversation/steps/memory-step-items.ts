/*
 * Turns a group of memory steps into the rows below its line. Memory reads merge the hits of their
 * successful steps; for other tools the first step stands for the group, as groupMemorySteps gives
 * each its own. Parsers from the protocol package read the result text, and MemoryStepItemRow
 * draws what comes out.
 */
import {
  type ChatHit,
  parseChatHits,
  parseChatRef,
  parseMemoryHits,
  parseMemoryRef,
} from "@velmora/protocol/memory";
import type { Mode } from "@velmora/protocol/settings";
import type { ToolStep } from "../transcript-types.ts";
import { MEMORY_READ_TOOLS } from "./group-memory-steps.ts";
import { asRecord, toolResultPlainText } from "./tool-call-input.ts";

/** What a step on memory or past chats touched, or a line that says why there is nothing. */
export type MemoryStepItem =
  | { readonly kind: "text"; readonly key: string; readonly text: string; readonly error?: boolean }
  | {
      readonly kind: "entry";
      readonly key: string;
      readonly id: string;
      readonly title: string;
      readonly detail: string;
    }
  | {
      readonly kind: "chat";
      readonly key: string;
      readonly sessionId: string;
      readonly mode: Mode;
      readonly title: string;
      readonly detail: string;
      readonly date?: string;
    };

/**
 * MemoryStepsGroup sets running when some step still runs, and failed only when the result of
 * every step is an error.
 */
interface GroupState {
  readonly running: boolean;
  readonly failed: boolean;
}

export function memoryStepItems(steps: readonly ToolStep[], state: GroupState): MemoryStepItem[] {
  const [first] = steps;
  const name = first?.call.name ?? "";
  if (MEMORY_READ_TOOLS.has(name)) return readEntries(steps, state);
  // Without a result there is no text to parse, so the group has no rows yet.
  if (!first?.result) return [];
  const text = toolResultPlainText(first.result);
  if (name === "ChatSearch") {
    const hits = first.result.isError ? [] : parseChatHits(text);
    return hits.length > 0 ? hits.map(foundChat) : [line("No past chats matched.")];
  }
  if (first.result.isError) return [{ ...line(text), error: true }];
  return name === "MemoryUpdate" ? changedEntry(first, text) : readChat(text);
}

const line = (text: string) => ({ kind: "text", key: "text", text }) as const;

function readEntries(steps: readonly ToolStep[], { running, failed }: GroupState) {
  const hits = steps
    .filter(({ result }) => result && !result.isError)
    .flatMap(({ result }) => parseMemoryHits(toolResultPlainText(result)));
  // An id hit more than once gives one row, with the first hit's words at the last hit's place:
  // a1, b, a2 gives b, a1.
  const entries = [...new Map(hits.toReversed().map((hit) => [hit.id, hit])).values()].toReversed();
  // An empty list while a step runs is not yet an answer, so no line claims that nothing matched.
  if (entries.length === 0 && !running)
    return [line(failed ? "It couldn’t look at memory." : "No memories matched.")];
  return entries.map(
    ({ id, title, summary }): MemoryStepItem => ({
      ...{ kind: "entry", key: id, id, title, detail: summary },
    }),
  );
}

function changedEntry({ call }: ToolStep, text: string): MemoryStepItem[] {
  const entry = parseMemoryRef(text);
  if (!entry) return [];
  const { id, title } = entry;
  // A forgotten memory has no entry to open, so its title stands as plain text.
  if (asRecord(call.input).op === "delete") return [line(title)];
  return [{ kind: "entry", key: id, id, title, detail: "Open in Settings › Memory" }];
}

/**
 * With the snippet in the key, two different passages of one chat stay separate rows.
 */
const foundChat = ({ sessionId, mode, date, title, snippet }: ChatHit): MemoryStepItem => ({
  ...{
    kind: "chat",
    key: `${sessionId} ${snippet}`,
    sessionId,
    mode,
    title,
    detail: snippet,
    date,
  },
});

function readChat(text: string): MemoryStepItem[] {
  const chat = parseChatRef(text);
  if (!chat) return [];
  return [{ kind: "chat", key: chat.sessionId, ...chat, detail: "Open this chat" }];
}
