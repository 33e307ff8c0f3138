/*
 * Draws one user message from its parts: the notices that came with it, then its files, then
 * either the bubble with reactions and actions or an editor in their place. A message that is
 * context only goes to another component altogether. Whether the editor shows is the parent's
 * state, read from `editing` and changed through `onEditing`, so nothing here keeps state of its
 * own. Saving an edit sends a new list of parts, built from the message as it is and the edited
 * text.
 */
import { type Message, messageText, type Notice } from "@velmora/protocol/messages";
import { History, Pencil, Repeat2, RotateCcw } from "lucide-react";
import { memo } from "react";
import { blobUrl } from "../../client/blob-url.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { Badge } from "../../kit/badge.tsx";
import { CopyButton } from "../../kit/copy-button.tsx";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { ReactionBar } from "../coop/reaction-bar.tsx";
import { ReactionPicker } from "../coop/reaction-picker.tsx";
import { isContextOnly } from "../coop/whose.ts";
import { MarkedAreaThumbnail } from "../media/area/marked-area-thumbnail.tsx";
import type { MessageReaction } from "../reactions.ts";
import { ImageThumbnail } from "../steps/image-thumbnail.tsx";
import { AuthorLine } from "./author-line.tsx";
import { BranchSwitcher } from "./branch-switcher.tsx";
import { CommandText } from "./command-text.tsx";
import { ContextMessage } from "./context-message.tsx";
import { DocumentChip } from "./document-chip.tsx";
import { MessageActions } from "./message-actions.tsx";
import { MessageEditor } from "./message-editor.tsx";
import { MessageTime } from "./message-time.tsx";
import { QuotedTextBlock } from "./quoted-text-block.tsx";
import { retryReply } from "./reply-actions.ts";
import { userBubbleClass } from "./user-bubble-class.ts";

export interface UserMessageProps {
  sessionId: string;
  message: Message;
  siblings?: readonly string[] | undefined;
  /** The session is busy. */
  disabled: boolean;
  /**
   * While true, the editor takes the place of the bubble, the reactions and the actions; notices
   * and attachments stay.
   */
  editing: boolean;
  /**
   * Gets this message's id to open the editor, and null to close it after a cancel or a successful
   * save.
   */
  onEditing: (messageId: string | null) => void;
  /**
   * Left out, the message has no rewind button.
   */
  onRewind?: ((messageId: string) => void) | undefined;
  authorName?: string | undefined;
  /** The author is this person. */
  isMine?: boolean | undefined;
  authorAvatar?: string | null | undefined;
  /**
   * Counts as true when left out, as `retryable` does, so a caller must pass false to take the
   * button away.
   */
  editable?: boolean;
  retryable?: boolean;
  reactions?: readonly MessageReaction[] | undefined;
  /** The model that the author asked to answer. */
  askedFor?: string | undefined;
}

/** What a person sent, with everything that went along. */
export const UserMessage = memo(function UserMessage(props: UserMessageProps) {
  const { message, editing, authorName, authorAvatar = null, askedFor } = props;
  // Decided before anything else, so such a message gets no author line, bubble or editor from
  // here, even when `editing` is true.
  if (isContextOnly(message.parts)) return <ContextMessage message={message} />;

  const notices = noticesOf(message);
  // The badge names the run of the first loop notice; a second one would not show.
  const loop = notices.find((notice) => notice.kind === "loop");
  // Serves the bubble, the start of the editor and the copy button. When it is empty, as with a
  // picture sent alone, the bubble is left out but the actions still show.
  const text = messageText(message.parts);
  return (
    <div
      {...(!editing && { "data-last": "actions" })}
      className="group/message flex flex-col items-end gap-1.5"
    >
      {authorName && (
        <AuthorLine
          name={authorName}
          me={props.isMine}
          avatar={authorAvatar}
          detail={askedFor && `asked for ${askedFor}`}
        />
      )}
      {loop && (
        <Badge role="img" aria-label={`Sent by a loop, run ${loop.run}`}>
          <Icon icon={Repeat2} className="mr-1 size-3" />
          Loop
        </Badge>
      )}
      {notices.map((notice, index) => {
        // What a sent message holds never changes its order.
        const key = `${notice.kind}:${index}`;
        if (notice.kind === "quote") return <QuotedTextBlock key={key} text={notice.text} />;
        // A loop notice has its badge above, so it draws nothing here, like other kinds without a
        // picture. Leaving early also narrows the type to the one that has `image` and `mask`.
        if (notice.kind !== "area") return null;
        return <MarkedAreaThumbnail key={key} image={notice.image} mask={notice.mask} />;
      })}
      <Attachments message={message} />
      {editing ? (
        <SentMessageEditor {...props} text={text} />
      ) : (
        <>
          {text && (
            <div data-selectable="" className={userBubbleClass}>
              <CommandText text={text} />
            </div>
          )}
          <ReactionBar
            sessionId={props.sessionId}
            messageId={message.id}
            reactions={props.reactions}
            align="end"
          />
          <UserMessageActions {...props} text={text} />
        </>
      )}
    </div>
  );
});

/**
 * The row under the bubble. `disabled` reaches only what changes the course of the conversation:
 * branches, rewind, retry and edit. Reacting and copying stay possible while the session is busy.
 * Retry acts by itself through `retryReply`, whereas rewind and edit just hand the message's id to
 * the parent.
 */
function UserMessageActions({ text, ...props }: UserMessageProps & { text: string }) {
  const { sessionId, message, disabled, onRewind, onEditing } = props;
  const { id } = message;
  const { editable = true, retryable = true } = props;
  return (
    <MessageActions>
      <ReactionPicker sessionId={sessionId} messageId={id} reactions={props.reactions} />
      <MessageTime at={message.createdAt} />
      <BranchSwitcher
        sessionId={sessionId}
        messageId={id}
        siblings={props.siblings}
        disabled={disabled}
      />
      {onRewind && (
        <IconButton
          size="xs"
          icon={History}
          label="Rewind to here"
          disabled={disabled}
          onClick={() => onRewind(id)}
        />
      )}
      {retryable && (
        <IconButton
          size="xs"
          icon={RotateCcw}
          label="Retry"
          disabled={disabled}
          onClick={() => retryReply(sessionId, id)}
        />
      )}
      {editable && (
        <IconButton
          size="xs"
          icon={Pencil}
          label="Edit"
          disabled={disabled}
          onClick={() => onEditing(id)}
        />
      )}
      <CopyButton size="xs" text={text} label="Copy" />
    </MessageActions>
  );
}

function SentMessageEditor({ text, ...props }: UserMessageProps & { text: string }) {
  const { sessionId, message, onEditing } = props;
  // The editor closes only after `chat.edit` has succeeded. If the call rejects, `onEditing(null)`
  // is never reached and the rejection passes on to `MessageEditor` through the returned promise.
  const save = async (edited: string) => {
    // Text parts are left out because the edited text replaces them all. From picture, text,
    // document this keeps picture, document, in that order.
    const kept = message.parts.filter((part) => part.type === "image" || part.type === "document");
    // The order is fixed, wherever the parts stood before: quotes, areas, files, then a single
    // text part. A message with one quote, two pictures and a text goes out as four parts. Context
    // of another kind, such as a loop's notice, is not sent again.
    const parts = [
      ...contextParts(message, "quote"),
      ...contextParts(message, "area"),
      ...kept,
      { type: "text" as const, text: edited },
    ];
    await rpcClient.call("chat.edit", { sessionId, messageId: message.id, parts });
    onEditing(null);
  };
  return <MessageEditor initial={text} onCancel={() => onEditing(null)} onSave={save} />;
}

/**
 * Shows pictures and documents mixed, in the order of the message, while the pictures alone form
 * the gallery that each thumbnail gets as its group.
 */
function Attachments({ message }: { message: Message }) {
  const files = message.parts.filter((part) => part.type === "image" || part.type === "document");
  // An empty box would still be a flex child of the message and add one more gap.
  if (!files.length) return null;
  const images = files.filter((part) => part.type === "image");
  // Has the same order as `images`, so a position in one is valid in the other. With picture,
  // document, picture, the last file is at 2 among the files but at 1 in the gallery, which is why
  // the thumbnail's index is looked up in `images`.
  const gallery = images.map(({ blob }) => ({ src: blobUrl(blob), alt: "Attachment" }));
  return (
    <div className="flex max-w-[85%] flex-wrap justify-end gap-2">
      {files.map((part, index) => {
        // The same blob can be attached twice, so the position is needed to keep the keys apart.
        const key = `${part.blob}:${index}`;
        if (part.type === "document") return <DocumentChip key={key} part={part} />;
        return (
          <ImageThumbnail
            key={key}
            group={gallery}
            index={images.indexOf(part)}
            className="max-h-40 max-w-60 object-cover"
          />
        );
      })}
    </div>
  );
}

/**
 * Keeps the order of the parts. Returning a list of one or none drops parts without a notice and
 * leaves a type without undefined, in a single pass.
 */
const noticesOf = ({ parts }: Message): Notice[] =>
  parts.flatMap((part) => (part.type === "context" && part.notice ? [part.notice] : []));

/**
 * Returns the whole parts rather than their notices, because an edit has to send them back as they
 * were.
 */
const contextParts = ({ parts }: Message, kind: Notice["kind"]) =>
  parts.filter((part) => part.type === "context" && part.notice?.kind === kind);
