import type { SessionStatus, SessionSummary } from "@velmora/protocol/domain";

/** A session's status as it concerns this person. */
export function displayStatus({ status, coop }: SessionSummary): SessionStatus {
  if (coop?.role === "host" && coop.knocking?.length) return "waiting";
  // Somebody else has to answer.
  if (status === "waiting" && coop?.waitingOnYou === false) return "running";
  return status;
}
