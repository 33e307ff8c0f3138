import type { SessionSummary } from "@velmora/protocol/domain";
import { LogOut, Trash2 } from "lucide-react";
import { isCoopGuest } from "./coop-badge.ts";

/** How a person parts with a session, by whose it is. */
export function leaveEntry(session: SessionSummary) {
  if (!isCoopGuest(session)) return { label: "Delete", icon: Trash2, dialog: "delete" } as const;
  return session.coop?.ended
    ? ({ label: "Remove from sidebar", icon: Trash2, dialog: "delete" } as const)
    : ({ label: "Leave", icon: LogOut, dialog: "leave" } as const);
}
