/*
 * Chooses the icon for a session in the recents and leaves the rest of the row to `SessionRow`.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { MessageSquare } from "lucide-react";
import { memo } from "react";
import { useIsUnifiedChat } from "../../client/app-info.ts";
import { Icon } from "../../kit/icon.tsx";
import { SessionRow } from "../../session-list/session-row.tsx";
import { CoworkIcon } from "./nav-icons.ts";

/** Drawn again only when its session changed. */
export const RecentSessionRow = memo(function RecentSessionRow({
  session,
}: {
  session: SessionSummary;
}) {
  const isUnified = useIsUnifiedChat();
  // A "work" session gets the Cowork icon only while chats and tasks are separate; in unified chat
  // it looks like any other chat.
  const isTask = session.mode === "work" && !isUnified;
  const lead = isTask ? (
    <Icon icon={CoworkIcon} label="Cowork task" />
  ) : (
    <Icon icon={MessageSquare} />
  );
  return <SessionRow session={session} lead={lead} />;
});
