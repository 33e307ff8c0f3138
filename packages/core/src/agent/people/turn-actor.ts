import { parseAnswerWith, parsePeerModelRef } from "@velmora/protocol/coop";
import type { CoopParticipant } from "../ports.ts";

/** For whom a turn runs. */
export interface TurnActor {
  readonly shared: boolean;
  /** Null in a session that nobody shares. */
  readonly participant: CoopParticipant | null;
  /** Whose usage limits hold, and for whom usage is recorded. */
  readonly payer: string | null;
  /** Who has to be able to use the model. */
  readonly modelUser: string | null;
  /** Null lets the session's own model answer. */
  readonly ref: string | null;
  /** The guest whose daily share of the host's models the turn uses. */
  readonly forParticipant: string | null;
  /** Why the turn can't be answered, in a sentence. */
  readonly problem: string | null;
}

/** A participant, and the model that they want for the next reply alone. */
export type AskedParticipant = CoopParticipant & { readonly answerWith?: string };

export function soloActor(userId: string | null): TurnActor {
  return {
    shared: false,
    participant: null,
    payer: userId,
    modelUser: userId,
    ref: null,
    forParticipant: null,
    problem: null,
  };
}

/** Says whose model answers a participant of a shared session, and who pays for it. */
export function actorFor(hostId: string | null, asked: AskedParticipant): TurnActor {
  const { answerWith, ...participant } = asked;
  const chosen = parseAnswerWith(answerWith ?? null);
  const byHost = { ...soloActor(hostId), shared: true, participant };
  if (participant.role === "host") return { ...byHost, ref: chosen?.ref ?? null };
  if (chosen) return actorFor(hostId, { ...participant, models: chosen.source, model: chosen.ref });

  const { id, kind, userId, models, model, name } = participant;
  if (models === "host") return { ...byHost, ref: model, forParticipant: id };
  if (model === null) {
    const problem = `${name} answers with their own models but hasn’t chosen one yet.`;
    return { ...byHost, payer: null, modelUser: null, problem };
  }
  // The host's registry reaches a model on the guest's own computer.
  if (kind === "peer" || parsePeerModelRef(model)) return { ...byHost, payer: null, ref: model };
  return { ...byHost, payer: userId, modelUser: userId, ref: model };
}
