/*
 * Lays out the actions below a reply: copy, reactions, reading aloud, retries, versions, time and
 * model. The props decide which of the optional ones appear. A turn can hold several messages, so
 * some actions address its first message and others the answering one.
 */
import type { Message } from "@velmora/protocol/messages";
import { RotateCcw } from "lucide-react";
import { useModels } from "../../client/model-queries.ts";
import { isSidePanel } from "../../client/platform.ts";
import { CopyButton } from "../../kit/copy-button.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { ReactionPicker } from "../coop/reaction-picker.tsx";
import { SecondOpinionMenu } from "../coop/second-opinion-menu.tsx";
import { ReadAloud } from "../reading/read-aloud.tsx";
import type { AssistantTurnProps } from "./assistant-turn.tsx";
import { BranchSwitcher } from "./branch-switcher.tsx";
import { MessageActions } from "./message-actions.tsx";
import { MessageTime } from "./message-time.tsx";
import { retryReply } from "./reply-actions.ts";
import { RetryWithMenu } from "./retry-with-menu.tsx";

interface Props
  extends Pick<
    AssistantTurnProps,
    | "sessionId"
    | "messages"
    | "siblings"
    | "retryable"
    | "retryWith"
    | "secondOpinion"
    | "reactions"
  > {
  /**
   * The message whose id, time, model and usage the row shows; reactions and reading aloud are
   * tied to it as well.
   */
  answering: Message;
  text: string;
}

/** What can be done with a finished reply, and which model wrote it. */
export function ReplyActions({ sessionId, messages, answering, text, ...props }: Props) {
  const { data: models } = useModels();
  // Stays undefined while the models load or when the reply's model isn't listed. Then the speed
  // is left out too, and the name is missing.
  const model = models?.find(({ ref }) => ref === answering.model);
  // A missing or zero rate draws nothing, and neither does any rate in the side panel; 41.26 reads
  // "41.3 tok/s".
  const rate = answering.usage?.tokensPerSecond;
  // Retry, second opinion and version switching use the turn's first message. For messages a, b
  // and c they send a, even when c is the answering one; an empty list falls back to the answering
  // message.
  const firstId = messages[0]?.id ?? answering.id;
  return (
    <div className="mt-2 flex">
      <MessageActions align="start">
        <CopyButton size="xs" text={text} label="Copy" />
        <ReactionPicker
          sessionId={sessionId}
          messageId={answering.id}
          reactions={props.reactions}
        />
        {props.secondOpinion && <SecondOpinionMenu sessionId={sessionId} messageId={firstId} />}
        <ReadAloud id={answering.id} text={text} />
        {props.retryable && (
          <IconButton
            size="xs"
            icon={RotateCcw}
            label="Retry"
            onClick={() => retryReply(sessionId, firstId)}
          />
        )}
        <BranchSwitcher sessionId={sessionId} messageId={firstId} siblings={props.siblings} />
        <MessageTime at={answering.createdAt} />
        {props.retryWith ? (
          <RetryWithMenu sessionId={sessionId} messageId={firstId} model={model} />
        ) : (
          model && <span className="px-1.5">{model.displayName}</span>
        )}
        {model && rate && !isSidePanel ? (
          <span className="tabular-nums">· {rate.toFixed(1)} tok/s</span>
        ) : null}
      </MessageActions>
    </div>
  );
}
