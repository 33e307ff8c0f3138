/*
 * Draws the small marks that follow a session's title: shared with others, has made something, is
 * running. They share their place with the row's options button, so they hide while the row is
 * hovered, holds visible focus or has its menu open; in narrow layouts both are shown, with
 * padding that leaves room for the button.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { FileOutput, Users } from "lucide-react";
import { Icon } from "../kit/icon.tsx";
import { coopBadge } from "./coop-badge.ts";

export interface SessionBadgesProps {
  session: SessionSummary;
  /** Whether to tell that it runs, where nothing else does. */
  showsRunning: boolean;
}

/** What is worth knowing of a session beside its title; nothing for most. */
export function SessionBadges({ session, showsRunning }: SessionBadgesProps) {
  const coop = coopBadge(session);
  // A waiting session gets the same dot and the same "Running" label as a running one.
  const isRunning = showsRunning && ["running", "waiting"].includes(session.status);
  // Returning early matters because the wrapping span has padding of its own and would take width
  // from the title even when empty.
  if (!coop && !session.produced && !isRunning) return null;
  const made = session.mode === "chat" ? "Made an artifact" : "Made files";
  return (
    <span className="flex shrink-0 items-center gap-1.5 pl-1 text-muted group-has-focus-visible/row:hidden group-hover/row:hidden group-data-menu/row:hidden narrow:!flex narrow:pr-7">
      {coop && (
        <span className="flex items-center gap-1">
          <Icon icon={Users} label={coop.label} className="size-3.5" />
          {coop.host && (
            <span aria-hidden className="max-w-20 truncate text-xs">
              {coop.host}
            </span>
          )}
        </span>
      )}
      {session.produced && <Icon icon={FileOutput} label={made} className="size-3.5" />}
      {isRunning && (
        <span role="img" aria-label="Running" className="size-1.5 rounded-full bg-accent" />
      )}
    </span>
  );
}
