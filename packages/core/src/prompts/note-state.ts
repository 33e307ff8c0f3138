import type { ContextPart, Message } from "@velmora/protocol/messages";

/**
 * What the model was told of a session's changing facts, by key. It is stored with the notes
 * themselves, so it follows branches, edits and retries.
 */
export type NoteState = Readonly<Record<string, string>>;

export interface Note {
  /** Empty when there is only something to remember. */
  readonly text: string;
  readonly state: NoteState;
}

type NotePart = ContextPart & { state: NoteState };

/** The notes of a message that carry a state with this key. */
export function notesWith(message: Message, key: string): NotePart[] {
  return message.parts.filter(
    (part): part is NotePart => part.type === "context" && part.state?.[key] !== undefined,
  );
}

/** How many messages the person has sent since the last note with this key, the newest included. */
export function turnsSince(history: readonly Message[], key: string): number {
  const last = history.findLastIndex((message) => notesWith(message, key).length > 0);
  return history.slice(last + 1).filter(isPersonsTurn).length;
}

const isPersonsTurn = ({ role, kind }: Message) => role === "user" && kind === "normal";
