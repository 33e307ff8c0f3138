import type { ParticipantRole } from "@velmora/protocol/coop";

const GUESTS: readonly ParticipantRole[] = ["viewer", "editor"];
const EDITORS: readonly ParticipantRole[] = ["editor"];

/** Which guests may call a procedure on a session that isn't theirs. What isn't named is the host's. */
const COOP_RULES: ReadonlyMap<string, readonly ParticipantRole[]> = new Map([
  ["sessions.subscribe", GUESTS],
  ["sessions.unsubscribe", GUESTS],
  ["sessions.markSeen", GUESTS],
  ["sessions.leave", GUESTS],
  // Only their own entry in the sidebar.
  ["sessions.update", GUESTS],
  ["chat.contextBreakdown", GUESTS],
  ["chat.editPreview", GUESTS],
  ["chat.changePreview", GUESTS],
  // Who may answer a question is checked for each one.
  ["chat.respond", GUESTS],
  ["chat.react", GUESTS],
  ["artifacts.list", GUESTS],
  ["checkpoints.list", GUESTS],
  ["tasks.output", GUESTS],
  ["workspaces.diff", GUESTS],
  ["coop.state", GUESTS],
  ["coop.models", GUESTS],
  ["coop.leave", GUESTS],
  ["coop.tracks", GUESTS],
  ["coop.trackDiff", GUESTS],
  ["chat.send", EDITORS],
  ["chat.queue", EDITORS],
  ["chat.unqueue", EDITORS],
  ["chat.sendNow", EDITORS],
  ["chat.stop", EDITORS],
  ["chat.retry", EDITORS],
  ["chat.continue", EDITORS],
  ["chat.edit", EDITORS],
  ["chat.secondOpinion", EDITORS],
  ["files.upload", EDITORS],
  ["coop.typing", EDITORS],
  ["coop.lend", EDITORS],
  ["coop.navigate", EDITORS],
  ["coop.track", EDITORS],
]);

export function coopAllows(procedure: string, role: ParticipantRole): boolean {
  return role === "host" || (COOP_RULES.get(procedure)?.includes(role) ?? false);
}
