/*
 * Lists the messages that wait, each as a bubble with its state and buttons beneath. In a shared
 * session an author line goes above the bubble and `CoopQueueLine` goes below it, because there
 * the text and the buttons depend on who wrote the message. Otherwise every message gets the same
 * two buttons. Nothing is changed here: clicks hand the item's id to `actions`, and the list shows
 * whatever `items` holds at the next render.
 */
import type { OutboxMessage } from "@velmora/protocol/domain";
import { messageText } from "@velmora/protocol/messages";
import { File, Pencil } from "lucide-react";
import { useModels } from "../../client/model-queries.ts";
import { Button } from "../../kit/button.tsx";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { answerWithName } from "../coop/answer-with-groups.ts";
import { useCoop } from "../coop/coop-context.ts";
import { AuthorLine } from "../turn/author-line.tsx";
import { CoopQueueLine } from "./coop-queue-line.tsx";
import type { OutboxActions } from "./outbox-actions.ts";

export interface QueuedMessagesProps {
  items: readonly OutboxMessage[];
  actions: OutboxActions;
  /** In a shared session, the participant whose turn is running. */
  turnFor: string | null;
}

/** Messages that wait until the agent takes them. */
export function QueuedMessages({ items, actions, turnFor }: QueuedMessagesProps) {
  const { shared } = useCoop();
  // The message's id is the key, so taking one from the middle leaves the elements of the others
  // in place. An empty list renders nothing.
  return items.map((item) => (
    <div key={item.id} className="flex flex-col items-end gap-1.5">
      {shared && <QueuedAuthorLine item={item} />}
      <WaitingBubble item={item} />
      {shared ? (
        <CoopQueueLine item={item} turnFor={turnFor} actions={actions} />
      ) : (
        <div className="flex items-center gap-1 text-sm text-muted">
          Waiting for the next step
          <IconButton
            size="xs"
            icon={Pencil}
            label="Take back and edit"
            onClick={() => actions.onTakeBack(item.id)}
          />
          <Button size="xs" variant="ghost" onClick={() => actions.onSendNow(item.id)}>
            Send now
          </Button>
        </div>
      )}
    </div>
  ));
}

function WaitingBubble({ item }: { item: OutboxMessage }) {
  const text = messageText(item.parts);
  // Only images and documents count: a text with two images and one document shows "3 files".
  // Other kinds of part don't add to the number.
  const files = item.parts.filter(({ type }) => type === "image" || type === "document").length;
  return (
    <div
      data-selectable=""
      className="flex max-w-[85%] flex-col gap-1 whitespace-pre-wrap rounded-xl rounded-br-sm border px-4 py-2.5 text-md text-secondary [overflow-wrap:anywhere]"
    >
      {text}
      {files > 0 && (
        <span className="flex items-center gap-1.5 text-base text-muted">
          <Icon icon={File} />
          {files === 1 ? "1 file" : `${files} files`}
        </span>
      )}
    </div>
  );
}

function QueuedAuthorLine({ item }: { item: OutboxMessage }) {
  const { person, state } = useCoop();
  // The list is empty until the models have loaded, and the name is looked up again when they
  // arrive.
  const { data: models = [] } = useModels();
  const { me, name, avatar } = person(item.author);
  // Stays falsy when the message asks for no particular model or no name is found; the author line
  // then goes without its detail.
  const model = item.answerWith && answerWithName(item.answerWith, models, state?.hostModels);
  return (
    <AuthorLine
      name={name}
      me={me}
      avatar={avatar}
      detail={model ? `asks for ${model}` : undefined}
    />
  );
}
