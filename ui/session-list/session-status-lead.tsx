/*
 * Gives a row its status dot, and leaves out the unseen mark while the session is shown, since the
 * person has it before them.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { displayStatus } from "./display-status.ts";
import { SessionStatusDot } from "./session-status-dot.tsx";
import { useIsShown } from "./use-is-shown.ts";

export function SessionStatusLead({ session }: { session: SessionSummary }) {
  const isShown = useIsShown(session.id);
  const unseen = session.finishedUnseen === true && !isShown;
  return <SessionStatusDot status={displayStatus(session)} unseen={unseen} />;
}
