import type { Message } from "@velmora/protocol/messages";

interface Checkpoint {
  readonly messageId: string;
  readonly paths: readonly string[];
}

export interface RewindPoint {
  readonly message: Message;
  /** The files that changed in the message's turns. */
  readonly paths: readonly string[];
}

/** The messages that the conversation can go back to, the newest first. */
export function rewindPoints(
  messages: readonly Message[],
  checkpoints: readonly Checkpoint[],
): RewindPoint[] {
  const changed = new Map(checkpoints.map(({ messageId, paths }) => [messageId, paths]));
  return messages
    .flatMap((message) => {
      const paths = changed.get(message.id);
      return paths ? [{ message, paths }] : [];
    })
    .reverse();
}
