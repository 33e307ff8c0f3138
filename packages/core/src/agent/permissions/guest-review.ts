/*
 * Gathers who is host, who is the acting guest and who wrote each message, so that a reviewer can
 * tell them apart. The people are read once, when guestReview is called, and authors looks names
 * up in that list.
 */
import type { Message } from "@velmora/protocol/messages";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { TurnActor } from "../people/turn-actor.ts";
import type { CoopPort } from "../ports.ts";

/** What the reviewer of a guest's turn is told about the people in the session. */
export interface GuestReview {
  readonly host: string;
  readonly guest: string;
  readonly authors: (message: Pick<Message, "author">) => Author;
}

interface Author {
  readonly name: string;
  readonly host: boolean;
}

export function guestReview(
  session: SessionRow,
  actor: TurnActor | undefined,
  coop: Pick<CoopPort, "list" | "rootOf">,
): GuestReview {
  const people = participants(session, coop);
  const host = people.find(({ role }) => role === "host");
  const hostName = host?.name ?? "the host";
  const acting = actor?.participant;
  return {
    host: hostName,
    guest:
      acting && acting.role !== "host" ? acting.name : "a guest, whose message joined this turn",
    authors: ({ author }) => {
      // A message without an author counts as the host's.
      if (author === undefined || author === host?.id) return { name: hostName, host: true };
      const writer = people.find(({ id }) => id === author);
      return { name: writer?.name ?? "someone who left", host: false };
    },
  };
}

function participants({ id }: SessionRow, coop: Pick<CoopPort, "list" | "rootOf">) {
  try {
    return coop.list(coop.rootOf(id));
  } catch {
    // With nobody listed, the host is called "the host" and a message with an author is by
    // "someone who left".
    return [];
  }
}
