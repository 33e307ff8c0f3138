import type { Message } from "@velmora/protocol/messages";

/** The error of the reply to a message that a command of people's kept from the model. */
export const HOOK_BLOCKED = "hook_blocked";

/** What models may read of a branch: not the messages that were kept from them. */
export const withoutBlocked = (messages: readonly Message[]): Message[] =>
  messages.filter((message, index) => !isRefusal(message) && !isRefusal(messages[index + 1]));

/** Whether the message, or the one that the reply stands under, was kept from the model. */
export function wasBlocked(messages: readonly Message[], messageId: string): boolean {
  const at = messages.findIndex(({ id }) => id === messageId);
  return at !== -1 && (isRefusal(messages[at]) || isRefusal(messages[at + 1]));
}

const isRefusal = (message: Message | undefined) => message?.error?.code === HOOK_BLOCKED;
