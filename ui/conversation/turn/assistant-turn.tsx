/*
 * Draws one turn of the agent. The messages become items through turnItems, TurnItemView draws
 * each by its kind, and reactions and reply actions follow once the turn is no longer busy. Tool
 * calls find their results by call id across the turn's messages. The component is memoized and
 * compares messages by identity, so a changed message has to be a new object to be drawn.
 */
import type { RunPhase, SessionStatus } from "@velmora/protocol/domain";
import { type Message, messageText } from "@velmora/protocol/messages";
import { unescapeTags } from "@velmora/protocol/tags";
import type { ArtifactSummary } from "@velmora/protocol/workspaces";
import { type ComponentType, memo, type ReactNode } from "react";
import { turnCards } from "../cards/turn-card-table.tsx";
import { ReactionBar } from "../coop/reaction-bar.tsx";
import { ProseMarkdown } from "../markdown/prose-markdown.tsx";
import type { MessageReaction } from "../reactions.ts";
import { isStreamingTail, toolResultsByCallId, toStepItem } from "../step-item.ts";
import { RefusalNotice } from "../steps/refusal-notice.tsx";
import { StreamingToolInputContext } from "../steps/step-contexts.ts";
import { ThinkingBlock } from "../steps/thinking-block.tsx";
import { TurnErrorBanner } from "../steps/turn-error-banner.tsx";
import type { StepItem, TurnItem } from "../transcript-types.ts";
import { turnItems } from "../turn-items.ts";
import { assistantPartsSpacingClass } from "./block-spacing.ts";
import { retryReply } from "./reply-actions.ts";
import { ReplyActions } from "./reply-actions-row.tsx";
import { WaitingLine } from "./waiting-line.tsx";

export interface ActivityProps {
  readonly steps: readonly StepItem[];
  /** The newest item of the running turn. */
  readonly live: boolean;
  /**
   * Undefined when the turn isn't busy.
   */
  readonly turnSince: number | undefined;
}

export interface AssistantTurnProps {
  sessionId: string;
  messages: readonly Message[];
  status: SessionStatus;
  streamingMessageId: string | null;
  artifacts: Readonly<Record<string, ArtifactSummary>>;
  /**
   * Input text of tool calls, by the key of their part: message id and index, as in "a:0".
   */
  toolInputs: Readonly<Record<string, string>>;
  toolOutput: Readonly<Record<string, string>>;
  /**
   * Taken from toStepItem's own parameter, so the two types can't drift apart.
   */
  toolProgress: Parameters<typeof toStepItem>[2]["toolProgress"];
  siblings: readonly string[] | undefined;
  /** Draws the steps between the answers. */
  activity: ComponentType<ActivityProps>;
  last: boolean;
  /** Says that it thinks while there is nothing else to show. */
  placeholder: boolean;
  phase: RunPhase | null;
  turnSince: number | undefined;
  /** The person for whom the reply was made, when that is somebody else. */
  forName: string | undefined;
  /** The message that a refused reply may be edited from. */
  asked: string | undefined;
  onEditing: (messageId: string | null) => void;
  /**
   * Allows a retry after an error or a refusal, though a single error can still rule it out.
   */
  retryable: boolean;
  retryWith: boolean;
  secondOpinion: boolean;
  reactions: readonly MessageReaction[] | undefined;
}

/** Everything that the agent made of one message of the person. */
export const AssistantTurn = memo(function AssistantTurn(props: AssistantTurnProps) {
  const { sessionId, messages, status, last, placeholder, forName } = props;
  const items = turnItems(messages);
  // An older turn is never busy, whatever the session does. A session that waits counts as busy
  // too, so the actions stay away until it goes on and ends.
  const isBusy = last && (status === "running" || status === "waiting");
  // Drawing nothing is limited to a busy turn; one that ended without items can still show its
  // reactions.
  if (isBusy && !items.length && !placeholder) return null;

  // Reactions and actions belong to the newest reply. A turn without a reply, such as one of
  // notices alone, falls back on its first message.
  const answering = messages.findLast(({ role }) => role === "assistant") ?? messages[0];
  // Steps, thinking or an error alone offer nothing to act on, so one item of content is required.
  const showsActions = !isBusy && items.some(isContent);
  const lastItem = items.at(-1);
  // The data attributes mark whether the turn begins or ends with a line, meaning steps or
  // thinking. Where actions stand below, their mark takes the place of the one for the last item.
  return (
    <div
      className="group/message flex flex-col"
      {...(items[0] && isLine(items[0]) && { "data-first": "line" })}
      {...(showsActions
        ? { "data-last": "actions" }
        : lastItem && isLine(lastItem) && { "data-last": "line" })}
    >
      {forName && <p className="mb-1 text-sm text-muted">for {forName}</p>}
      <StreamingToolInputContext value={props.toolInputs}>
        <div className={assistantPartsSpacingClass}>
          {items.map((item) => (
            <div key={keyOf(item)} {...(isLine(item) && { "data-line": "" })}>
              <TurnItemView {...props} item={item} isBusy={isBusy} isLast={item === lastItem} />
            </div>
          ))}
        </div>
      </StreamingToolInputContext>
      {isBusy && !items.length && <WaitingLine label="Thinking" phase={props.phase} />}
      {!isBusy && answering && (
        <ReactionBar sessionId={sessionId} messageId={answering.id} reactions={props.reactions} />
      )}
      {showsActions && answering && (
        <ReplyActions {...props} answering={answering} text={replyText(messages)} />
      )}
    </div>
  );
}, isSameTurn);

interface ItemViewProps extends AssistantTurnProps {
  item: TurnItem;
  isBusy: boolean;
  isLast: boolean;
}

function TurnItemView({ item, isBusy, isLast, ...props }: ItemViewProps): ReactNode {
  const { sessionId, messages, streamingMessageId, toolInputs, asked } = props;
  const results = toolResultsByCallId(messages);
  // The props go along whole because toStepItem reads live data such as the tool progress from
  // them.
  const live = { ...props, busy: isBusy };
  // The retry names the first message of the turn, even when a later one failed.
  const retry = () => void retryReply(sessionId, messages[0]?.id ?? "");

  switch (item.kind) {
    case "text":
    case "thinking": {
      const { part } = item.ref;
      // The ref's type allows other kinds of part, so this check is needed to reach the text.
      const text = part.type === "text" || part.type === "thinking" ? part.text : "";
      const isStreaming = isStreamingTail(item.ref, streamingMessageId);
      if (item.kind === "thinking") return <ThinkingBlock text={text} active={isStreaming} />;
      return <ProseMarkdown text={text} streaming={isStreaming} />;
    }
    case "activity": {
      const Activity = props.activity;
      const steps = item.steps.map((ref) => toStepItem(ref, results, live));
      // Without a start time a finished turn can't be taken for one that still runs.
      const turnSince = isBusy ? props.turnSince : undefined;
      return <Activity steps={steps} live={isBusy && isLast} turnSince={turnSince} />;
    }
    case "visual": {
      const { key, part } = item.ref;
      return (
        <turnCards.visual
          sessionId={sessionId}
          call={part}
          result={results.get(part.id)}
          inputText={toolInputs[key]}
          running={isBusy}
        />
      );
    }
    case "artifact": {
      const { key, part } = item.ref;
      const result = results.get(part.id);
      // Failure comes first. A call without a result is "writing" just as long as the turn is
      // busy, and "done" afterwards, so it can't seem to be written forever.
      const status = result?.isError ? "failed" : isBusy && !result ? "writing" : "done";
      return (
        <turnCards.artifact
          sessionId={sessionId}
          call={part}
          artifacts={props.artifacts}
          inputText={toolInputs[key]}
          status={status}
        />
      );
    }
    case "image":
    case "video":
    case "audio": {
      // The three kinds are also the names of their cards in the table, which lets one branch
      // serve them.
      const Card = turnCards[item.kind];
      const step = toStepItem(item.ref, results, live);
      // toStepItem may return other kinds of step by its type; the card needs a tool step.
      if (step.kind !== "tool") return null;
      return <Card sessionId={sessionId} step={step} waiting={props.status === "waiting"} />;
    }
    case "error": {
      const { error } = item.message;
      if (!error) return null;
      // An error that says nothing about retrying may be retried; an explicit false rules it out.
      const canRetry = props.retryable && error.retryable !== false;
      return <TurnErrorBanner error={error} onRetry={canRetry ? retry : undefined} />;
    }
    // Both ways out wait until the turn has ended, and editing also needs a message to edit from.
    case "refusal":
      return (
        <RefusalNotice
          onEdit={asked && !isBusy ? () => props.onEditing(asked) : undefined}
          onRetry={props.retryable && !isBusy ? retry : undefined}
        />
      );
  }
}

/**
 * Kinds that count as an answer. A new kind left out here gives a turn that holds nothing else no
 * reply actions.
 */
const contentKinds: readonly TurnItem["kind"][] = [
  "text",
  "artifact",
  "visual",
  "image",
  "video",
  "audio",
];
const isContent = ({ kind }: TurnItem) => contentKinds.includes(kind);
const isLine = ({ kind }: TurnItem) => kind === "activity" || kind === "thinking";

/**
 * Errors and refusals have no part to refer to, so their key joins message id and kind, as in
 * "a:error". Thinking that turns into a group of steps keeps its key, as the group takes that of
 * its first step.
 */
function keyOf(item: TurnItem): string {
  if (item.kind === "activity") return item.key;
  return "ref" in item ? item.ref.key : `${item.message.id}:${item.kind}`;
}

function replyText(messages: readonly Message[]): string {
  // Messages without text drop out before the join, or they would leave extra blank lines in the
  // reply.
  const texts = messages.map(({ parts }) => messageText(parts)).filter(Boolean);
  return unescapeTags(texts.join("\n\n"));
}

/** Turns that nothing happened to aren't drawn again while another one streams. */
function isSameTurn(before: AssistantTurnProps, after: AssistantTurnProps): boolean {
  // The other props are compared by identity, so a callback or object made anew on each render of
  // the parent would defeat the memo.
  return (Object.keys(after) as (keyof AssistantTurnProps)[]).every((name) => {
    // The array may be a new one around the same messages, so its members are compared instead.
    if (name !== "messages") return Object.is(before[name], after[name]);
    return (
      before.messages.length === after.messages.length &&
      before.messages.every((message, index) => message === after.messages[index])
    );
  });
}
