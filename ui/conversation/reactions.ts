export interface MessageReaction {
  readonly emoji: string;
  readonly participants: readonly string[];
}

/** A message's reactions after somebody gave one or took it back; the one touched last stands last. */
export function toggleReaction(
  reactions: readonly MessageReaction[] | undefined,
  participantId: string,
  emoji: string,
  on: boolean,
): readonly MessageReaction[] {
  const before = reactions?.find((reaction) => reaction.emoji === emoji)?.participants ?? [];
  const others = before.filter((id) => id !== participantId);
  const participants = on ? [...others, participantId] : others;
  const rest = (reactions ?? []).filter((reaction) => reaction.emoji !== emoji);
  return participants.length ? [...rest, { emoji, participants }] : rest;
}
