import type { NoticeStep as NoticeStepItem } from "../transcript-types.ts";
import { AgentNoticeStep } from "./agent-notice-step.tsx";
import { MessageNoticeStep } from "./message-notice-step.tsx";

/** What reached the agent from elsewhere while it worked. */
export function NoticeStep({ step: { notice } }: { step: NoticeStepItem }) {
  if (notice.kind === "agent") return <AgentNoticeStep notice={notice} />;
  return notice.kind === "message" ? <MessageNoticeStep notice={notice} /> : null;
}
