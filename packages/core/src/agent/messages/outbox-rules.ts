import type { OutboxMessage } from "@velmora/protocol/domain";
import type { CoopParticipant } from "../ports.ts";

/** Who may do what with the messages that wait in a shared session. */

export type Writing = Pick<OutboxMessage, "author">;

/** A message without an author is the host's. */
export const wrote = (
  { author }: Writing,
  participantId: string | null,
  host: string | null,
): boolean => (author ?? host) === participantId;

export const mayHandle = (
  item: Writing,
  { id, role }: Pick<CoopParticipant, "id" | "role">,
  host: string | null,
): boolean => role === "host" || wrote(item, id, host);

/** What a participant's Stop leaves waiting. */
export const keptOnStop = <Item extends Writing>(
  items: readonly Item[],
  participantId: string,
  host: string | null,
): Item[] => items.filter((item) => !wrote(item, participantId, host));

/** What joins a running turn: its actor's messages and those meant for it, up to a slash command. */
export function takenByTurn(
  items: readonly OutboxMessage[],
  actorId: string | null,
  host: string | null,
): OutboxMessage[] {
  const joining = items.filter((item) => item.joinTurn || wrote(item, actorId, host));
  return beforeCommand(joining);
}

/** What opens the next turn: all that the longest waiting person has written. */
export function nextTurn<Item extends Writing>(
  items: readonly Item[],
  host: string | null,
): Item[] {
  const [first] = items;
  if (!first) return [];
  return items.filter(({ author }) => (author ?? host) === (first.author ?? host));
}

/** A command has to open a turn, and what was written after it has to wait for it. */
export function beforeCommand(items: readonly OutboxMessage[]): OutboxMessage[] {
  const command = items.findIndex(isCommand);
  return command === -1 ? [...items] : items.slice(0, command);
}

export function isCommand({ parts }: OutboxMessage): boolean {
  const texts = parts.map((part) => (part.type === "text" ? part.text : ""));
  return texts.join("").trimStart().startsWith("/");
}
