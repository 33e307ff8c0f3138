import { TypingLine } from "../../conversation/coop/typing-line.tsx";
import { GoalBar } from "../commands/goal-bar.tsx";
import type { SessionPage } from "./use-session-page.ts";

export interface SessionLineProps {
  sessionId: string;
  page: SessionPage;
  showsGoal?: boolean;
}

/** Over the message box: who is typing, or what the agent works towards. */
export function SessionLine({ sessionId, page, showsGoal = true }: SessionLineProps) {
  const { live, session, coop } = page;
  if (coop.shared) return <TypingLine live={live} coop={coop} />;
  if (!showsGoal || !session?.goal) return null;
  return <GoalBar sessionId={sessionId} goal={session.goal} />;
}
