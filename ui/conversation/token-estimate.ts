import type { ContextUsage } from "@velmora/protocol/domain";
import type { Message } from "@velmora/protocol/messages";
import { type SessionState, toolInputKey } from "./session-state.ts";

/** Their thinking arrives whole, so that a reply's length tells how many tokens it took. */
const LOCAL_THINKING_PROVIDERS: readonly (string | undefined)[] = ["ollama", "llamacpp"];

/** Finished messages never change, and a long conversation has thousands of them. */
const finishedChars = new WeakMap<Message, number>();

export function messageChars(state: Pick<SessionState, "toolInputs">, message: Message): number {
  if (!message.stopReason) return countChars(state, message);
  const chars = finishedChars.get(message) ?? countChars(state, message);
  finishedChars.set(message, chars);
  return chars;
}

function countChars({ toolInputs }: Pick<SessionState, "toolInputs">, message: Message): number {
  const lengths = message.parts.map((part, index) => {
    if (part.type === "text" || part.type === "thinking") return part.text.length;
    if (part.type !== "tool_call") return 0;
    const streamed = toolInputs[toolInputKey(message.id, index)];
    return (streamed ?? JSON.stringify(part.input ?? {})).length;
  });
  return lengths.reduce((sum, length) => sum + length, 0);
}

/** Whether all that the model wrote can be seen, and none of its reasoning was kept back. */
export function outputFullyVisible({ usage, parts }: Message): boolean {
  return (
    !usage?.reasoning &&
    parts.every(
      (part) =>
        part.type !== "thinking" ||
        (!part.redacted && LOCAL_THINKING_PROVIDERS.includes(part.provider)),
    )
  );
}

export function charsPerTokenEstimate(state: SessionState): number {
  let [chars, tokens] = [0, 0];
  for (const message of state.messages) {
    const output = message.role === "assistant" ? (message.usage?.output ?? 0) : 0;
    const isStreaming = message.id === state.streamingMessageId;
    if (output < 20 || isStreaming || !outputFullyVisible(message)) continue;
    chars += messageChars(state, message);
    tokens += output;
  }
  if (tokens >= 100 && chars > 0) return Math.min(8, Math.max(1, chars / tokens));
  return state.context?.charsPerToken ?? 4;
}

export function messageTokens(state: SessionState, message: Message, charsPerToken: number) {
  return message.usage?.output ?? Math.ceil(messageChars(state, message) / charsPerToken);
}

/** The context with what streams in right now counted already. */
export function liveContextUsage(state: SessionState): ContextUsage | null {
  const { context, streamingMessageId } = state;
  const streaming = state.messages.findLast(({ id }) => id === streamingMessageId);
  if (!context || !streaming || streaming.usage) return context;
  const tokens = messageTokens(state, streaming, charsPerTokenEstimate(state));
  const categories = { ...context.categories, messages: context.categories.messages + tokens };
  return { ...context, used: context.used + tokens, categories };
}
