/*
 * Joins the tabs in the pane's header and the conversation below them through one `sideChats`
 * value, so choosing a tab changes the body; closing the last tab closes the pane.
 */
import { ActivitySteps } from "../conversation/steps/activity-steps.tsx";
import { PaneFrame } from "./dock/pane-frame.tsx";
import type { PaneContentProps } from "./pane-files.ts";
import { SideChatBody } from "./side-chats/side-chat-body.tsx";
import { SideChatTabs } from "./side-chats/side-chat-tabs.tsx";

export default function SideChatPane({ frame, sideChats }: PaneContentProps) {
  return (
    <PaneFrame
      frame={frame}
      title="Side chat"
      start={<SideChatTabs sideChats={sideChats} onEmpty={frame.close} />}
    >
      <SideChatBody sideChats={sideChats} activity={ActivitySteps} />
    </PaneFrame>
  );
}
