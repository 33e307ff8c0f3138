import type { SessionSummary } from "@velmora/protocol/domain";
import { memo } from "react";
import { SessionRow } from "./session-row.tsx";
import { SessionStatusLead } from "./session-status-lead.tsx";

/** Drawn again only when its session changed: a list has hundreds, and some of them run. */
export const StatusSessionRow = memo(function StatusSessionRow({
  session,
}: {
  session: SessionSummary;
}) {
  return (
    <SessionRow session={session} lead={<SessionStatusLead session={session} />} showsStatus />
  );
});
