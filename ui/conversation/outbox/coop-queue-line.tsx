/*
 * Tells under a waiting message of a shared session what it waits for, and offers the buttons that
 * the viewer may use. Text and buttons follow from the same facts: who wrote the message, whether
 * it is to join the running turn, and whose turn that is. A click only passes the message's id to
 * the given actions.
 */
import type { OutboxMessage } from "@velmora/protocol/domain";
import { Pencil, X } from "lucide-react";
import { Button } from "../../kit/button.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { useCoop } from "../coop/coop-context.ts";
import { possessive } from "../coop/coop-texts.ts";
import { isOwnMessage } from "../coop/whose.ts";
import type { OutboxActions } from "./outbox-actions.ts";

interface Props {
  item: OutboxMessage;
  turnFor: string | null;
  actions: OutboxActions;
}

/** What a waiting message of a shared session waits for, and what may be done with it. */
export function CoopQueueLine({ item, turnFor, actions }: Props) {
  const coop = useCoop();
  // A message without an author counts as the host's.
  const author = item.author ?? coop.hostId;
  const isOwn = isOwnMessage(item, coop);
  const joins = item.joinTurn ?? false;
  // While Ann's turn runs, Ann's own message goes in at the next step, but Ben's only if it is
  // marked to join. With `turnFor` null, the mark alone decides.
  const isNextStep = joins || (turnFor !== null && turnFor === author);

  const text = isNextStep
    ? joins && author !== turnFor
      ? "Joins this turn at its next step"
      : "Waiting for the next step"
    : isOwn
      ? "Waits for its own turn"
      : `Waits for ${possessive(coop.person(author).name)} turn`;

  return (
    <div className="flex items-center gap-1 text-sm text-muted">
      {text}
      {isOwn ? (
        <IconButton
          size="xs"
          icon={Pencil}
          label="Take back and edit"
          onClick={() => actions.onTakeBack(item.id)}
        />
      ) : (
        coop.isHost && (
          <IconButton size="xs" icon={X} label="Remove" onClick={() => actions.onRemove(item.id)} />
        )
      )}
      {isOwn && !isNextStep && (
        <Button size="xs" variant="ghost" onClick={() => actions.onJoinTurn(item.id)}>
          Join this turn
        </Button>
      )}
      {isOwn && isNextStep && !joins && (
        <Button size="xs" variant="ghost" onClick={() => actions.onSendNow(item.id)}>
          Send now
        </Button>
      )}
    </div>
  );
}
