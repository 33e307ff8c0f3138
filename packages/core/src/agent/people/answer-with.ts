/*
 * Decides whether a participant may have a named model answer. answerWithProblem works out the
 * reason against it from the person's role and kind and the session's settings, and
 * checkedAnswerWith turns that reason into a Refusal, or hands the value back unchanged.
 */
import {
  type CoopSettings,
  parseAnswerWith,
  parsePeerModelRef,
  peerParticipant,
} from "@velmora/protocol/coop";
import { Refusal } from "@velmora/protocol/refusal";
import type { CoopParticipant, CoopPort } from "../ports.ts";

/**
 * checkedAnswerWith compares the reason with this very text to refuse with "forbidden" instead of
 * "invalid_request".
 */
const NOT_YOURS = "Only your own models answer as yours.";

/** Checks the model that a participant asks to answer; fails with the reason why it can't. */
export function checkedAnswerWith(
  coop: Pick<CoopPort, "isShared" | "rootOf" | "settings">,
  sessionId: string,
  value: string,
  participant: CoopParticipant,
): string {
  if (!coop.isShared(sessionId)) {
    throw new Refusal("invalid_request", "Asking for a model by name is for co-op sessions.");
  }
  const problem = answerWithProblem(value, participant, coop.settings(coop.rootOf(sessionId)));
  if (problem) throw new Refusal(problem === NOT_YOURS ? "forbidden" : "invalid_request", problem);
  return value;
}

export function answerWithProblem(
  value: string,
  { id, kind, role }: Pick<CoopParticipant, "id" | "kind" | "role">,
  settings: Pick<CoopSettings, "shareModels" | "allowGuestModels">,
): string | null {
  const asked = parseAnswerWith(value);
  if (!asked) return "That isn’t a model to answer with.";
  const peer = parsePeerModelRef(asked.ref);
  const guestsOwn = peer ? "That model is a guest’s own." : null;
  // Answered before the settings are read, so neither switch limits the host.
  if (role === "host") return guestsOwn;
  if (asked.source === "host") {
    return settings.shareModels
      ? guestsOwn
      : "The host doesn’t share their models in this session.";
  }
  if (!settings.allowGuestModels) {
    return "The host hasn’t agreed to send this session to guests’ own models.";
  }
  if (kind === "account") return guestsOwn;
  // For "own:peer-bob/a/b" the key must lead to "peer:bob"; a ref that names no peer, as in
  // "own:a/b", is refused too.
  const isOwn = peer && peerParticipant(peer.keyId) === id;
  return isOwn ? null : NOT_YOURS;
}
