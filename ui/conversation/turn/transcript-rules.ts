import type { Message } from "@velmora/protocol/messages";
import type { CoopView } from "../coop/coop-view.ts";
import { isContextOnly } from "../coop/whose.ts";
import type { TranscriptGroup } from "../transcript-types.ts";

/** What this person may do with the messages of a conversation. */
export interface TranscriptCapabilities {
  readonly branch: boolean;
  readonly rewind: boolean;
  readonly retryWith: boolean;
  readonly retry: boolean;
  readonly edit: boolean;
}

export function coopCapabilities({ isHost, role, ended }: CoopView): TranscriptCapabilities {
  const writes = isHost || (role !== "viewer" && !ended);
  return { branch: isHost, rewind: isHost, retryWith: isHost, retry: writes, edit: writes };
}

/** Whose message it is, and what may be done with it. */
export function userAuthorProps(
  coop: CoopView,
  message: Message,
  capabilities: TranscriptCapabilities,
) {
  if (!coop.shared) return { editable: true, retryable: true };
  const { name, avatar, me } = coop.person(message.author);
  return {
    authorName: name,
    isMine: me,
    authorAvatar: avatar,
    editable: capabilities.edit && (coop.isHost || me),
    retryable: capabilities.retry,
  };
}

/** The message that a turn answers, where it can be edited. */
export function askingMessageId(previous: TranscriptGroup | undefined): string | undefined {
  if (previous?.kind !== "user" || isContextOnly(previous.message.parts)) return undefined;
  return previous.message.id;
}

export function mayEditAskingMessage(
  coop: CoopView,
  capabilities: TranscriptCapabilities,
  previous: TranscriptGroup | undefined,
): boolean {
  if (!capabilities.edit || coop.isHost) return capabilities.edit;
  return previous?.kind === "user" && coop.person(previous.message.author).me;
}

/** The person for whom a reply was made, when that is somebody else. */
export function replyForName(
  coop: CoopView,
  messages: readonly Message[],
  previous: TranscriptGroup | undefined,
): string | undefined {
  if (!coop.shared) return undefined;
  const author = messages.find(({ role, author }) => role === "assistant" && author)?.author;
  if (!author && !askingMessageId(previous)) return undefined;
  const asker = previous?.kind === "user" ? previous.message.author : undefined;
  const { me, name } = coop.person(author ?? asker);
  return me ? undefined : name;
}

export const reactionTargetId = (messages: readonly Message[]) =>
  (messages.findLast(({ role }) => role === "assistant") ?? messages[0])?.id ?? "";
