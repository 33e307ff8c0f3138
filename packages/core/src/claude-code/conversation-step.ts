import type { Message } from "@velmora/protocol/messages";

/** The messages that follow on the known ones; undefined when they are no beginning of these. */
export function messagesAfter(
  known: readonly string[],
  messages: readonly Message[],
): readonly Message[] | undefined {
  if (known.length >= messages.length) return undefined;
  return known.every((id, place) => messages[place]?.id === id)
    ? messages.slice(known.length)
    : undefined;
}

/** What people say after a finished reply; undefined when anything else happened. */
export function newWords(rest: readonly Message[]): readonly Message[] | undefined {
  const words = rest[0]?.role === "assistant" ? rest.slice(1) : rest;
  return words.length > 0 && words.every(isWords) ? words : undefined;
}

/** Whether a reply's calls all have their results, and no other reply came after it. */
export function bringsResults(rest: readonly Message[], calls: ReadonlySet<string>): boolean {
  const answered = new Set(
    rest.flatMap(({ parts }) =>
      parts.flatMap((part) => (part.type === "tool_result" ? part.callId : [])),
    ),
  );
  return calls.isSubsetOf(answered) && rest.findLastIndex(({ role }) => role === "assistant") <= 0;
}

/** Parts what was said before from the words that are to be answered now. */
export function splitHistory(messages: readonly Message[]): {
  readonly history: readonly Message[];
  readonly words: readonly Message[];
} {
  const start = messages.findLastIndex((message) => !isWords(message)) + 1;
  return { history: messages.slice(0, start), words: messages.slice(start) };
}

const isWords = ({ role, parts }: Message) =>
  role === "user" && !parts.some(({ type }) => type === "tool_result");
