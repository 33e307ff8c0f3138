/*
 * Turns earlier messages into one text for a run that has not seen them. Each message becomes
 * entries of a bracketed marker and its text, cut to a limit for its kind. The entries are joined
 * in message order and escaped together, before the real transcript tags are put around them.
 */
import type { Message, Part } from "@velmora/protocol/messages";
import { escapeTags } from "@velmora/protocol/tags";
import { cutText } from "../cut-text.ts";

const TEXT_CHARS = 200_000;
const INPUT_CHARS = 4_000;
const TRANSCRIPT_RESULT_CHARS = 6_000;

/** Tells a new run of the program what was said before it. */
export function transcript(messages: readonly Message[]): string {
  const entries = messages.flatMap((message) =>
    message.role === "assistant" ? replyEntries(message) : otherEntries(message),
  );
  return [
    "This conversation was already under way before you joined it here. In the transcript below, your own words and tool calls are marked “you”.",
    `<transcript>\n${escapeTags(entries.join("\n\n"))}\n</transcript>`,
    "Go on from there; the person's newest message follows.",
  ].join("\n\n");
}

function replyEntries({ parts }: Message): string[] {
  const text = textOf(parts);
  // All text of a reply comes before its calls, so how the two alternated within the message is
  // lost.
  return [
    ...(text ? [entry("you", cutText(text, TEXT_CHARS))] : []),
    ...parts.flatMap((part) =>
      part.type === "tool_call"
        ? entry(`you called ${part.name}`, cutText(JSON.stringify(part.input) ?? "", INPUT_CHARS))
        : [],
    ),
  ];
}

function otherEntries({ parts, kind }: Message): string[] {
  const text = textOf(parts);
  const speaker = kind === "compaction_summary" ? "summary of the conversation so far" : "person";
  // Results come before the person's words, and a message with results alone gets no speaker
  // entry.
  return [
    ...parts.flatMap((part) =>
      part.type === "tool_result"
        ? entry(part.isError ? "result (error)" : "result", shortened(textOf(part.content)))
        : [],
    ),
    ...(text ? [entry(speaker, cutText(text, TEXT_CHARS))] : []),
  ];
}

const entry = (marker: string, text: string) => `[${marker}]\n${text}`;

function shortened(text: string): string {
  // A result of 6,000 characters stays whole; one of 6,001 is cut and marked, so the model can
  // tell that something is absent.
  if (text.length <= TRANSCRIPT_RESULT_CHARS) return text;
  return `${cutText(text, TRANSCRIPT_RESULT_CHARS)}\n… (shortened)`;
}

function textOf(parts: readonly Part[]): string {
  // Parts that give no text are filtered out, so they leave no blank lines. Tool calls and results
  // are among them, as they get entries of their own.
  return parts.map(partText).filter(Boolean).join("\n");
}

function partText(part: Part): string {
  switch (part.type) {
    case "text":
    case "context":
      return part.text;
    case "image":
      return "[image]";
    case "document":
      return `[file ${part.name}]`;
    default:
      return "";
  }
}
