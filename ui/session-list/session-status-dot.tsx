/*
 * Turns a session's status into a dot: filled and named for screen readers when there is something
 * to tell, otherwise a hollow ring hidden from them.
 */
import type { SessionStatus } from "@velmora/protocol/domain";
import { classNames } from "../kit/class-names.ts";

export interface SessionStatusDotProps {
  status: SessionStatus;
  /** A turn ended while the person looked elsewhere. */
  unseen?: boolean;
}

/**
 * The status wins over `unseen`: a session that runs again shows as running even if its last end
 * was missed.
 */
function lookOf({ status, unseen }: SessionStatusDotProps) {
  if (status === "waiting") return { name: "Needs your attention", look: "bg-warning" };
  if (status === "running") {
    return { name: "Running", look: "bg-accent motion-safe:animate-pulse" };
  }
  return unseen ? { name: "Finished", look: "bg-interactive" } : null;
}

export function SessionStatusDot(props: SessionStatusDotProps) {
  const shown = lookOf(props);
  const size = "block size-1.75 rounded-full";
  if (!shown) return <span aria-hidden className={`${size} border-[1.5px] border-stronger`} />;
  return <span role="img" aria-label={shown.name} className={classNames(size, shown.look)} />;
}
