/*
 * Draws another session's messages in dense form within the current transcript. turnItems cuts the
 * messages into items, draw picks the component for each, and the steps of an activity are built
 * with the results looked up by call id. The session id goes into SessionIdContext, so steps
 * inside, such as EditStepDetail, use this session and not the one around it.
 */
import { type ComponentType, useMemo } from "react";
import { ProseMarkdown } from "../markdown/prose-markdown.tsx";
import { useSessionState } from "../session-stores.ts";
import { isStreamingTail, type LiveTurn, toolResultsByCallId, toStepItem } from "../step-item.ts";
import type { TurnItem } from "../transcript-types.ts";
import { turnItems } from "../turn-items.ts";
import { type ActivityProps, ActivitySteps } from "./activity-steps.tsx";
import { RefusalNotice } from "./refusal-notice.tsx";
import { SessionIdContext } from "./step-contexts.ts";
import { isWorking } from "./sub-agent-state.ts";
import { ThinkingBlock } from "./thinking-block.tsx";
import { TurnErrorBanner } from "./turn-error-banner.tsx";

interface Props {
  readonly sessionId: string;
  /** How runs of steps are drawn. */
  readonly activity?: ComponentType<ActivityProps>;
}

/** What another conversation's agent wrote and did, within this one. */
export function NestedTranscript({ sessionId, activity: Activity = ActivitySteps }: Props) {
  const state = useSessionState(sessionId);
  const { messages, streamingMessageId } = state;
  // Both memos hang on messages alone, so other changes of the session state do not rebuild them.
  const items = useMemo(() => turnItems(messages), [messages]);
  const results = useMemo(() => toolResultsByCallId(messages), [messages]);
  // busy comes after the spread, so the value worked out from the session's status wins over a
  // field of that name in the state.
  const live: LiveTurn = { ...state, busy: isWorking(state.session?.status) };

  const draw = (item: TurnItem) => {
    switch (item.kind) {
      case "text":
      case "thinking": {
        const { part } = item.ref;
        // The kind of the item does not narrow the type of its part, so the part is checked too,
        // with empty text as the fallback.
        const text = part.type === "text" || part.type === "thinking" ? part.text : "";
        const streaming = isStreamingTail(item.ref, streamingMessageId);
        return item.kind === "text" ? (
          <ProseMarkdown text={text} streaming={streaming} />
        ) : (
          <ThinkingBlock text={text} active={streaming} />
        );
      }
      case "activity":
        return <Activity steps={item.steps.map((ref) => toStepItem(ref, results, live))} />;
      case "error":
        return item.message.error && <TurnErrorBanner error={item.message.error} />;
      case "refusal":
        return <RefusalNotice />;
      default:
        return null;
    }
  };

  return (
    <SessionIdContext value={sessionId}>
      <div className="vm-dense flex flex-col gap-3 text-primary">
        {items.map((item) => (
          <div key={itemKey(item)} className="empty:hidden">
            {draw(item)}
          </div>
        ))}
      </div>
    </SessionIdContext>
  );
}

/**
 * Items without a key of their own join message id and kind, so an error and a refusal of one
 * message stay apart: "m1:error" and "m1:refusal".
 */
function itemKey(item: TurnItem): string {
  if (item.kind === "activity") return item.key;
  return "ref" in item ? item.ref.key : `${item.message.id}:${item.kind}`;
}
