/*
 * Clears up after a participant: their session rules, waiting messages and open questions go
 * first, then the run if the session's latest turn was theirs, and last their background
 * sub-agents. Other people's waiting messages and turns are left alone.
 */
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { Outbox } from "../messages/outbox.ts";
import type { SessionRules } from "../permissions/session-rules.ts";
import type { Runs } from "../runs/runs.ts";
import type { SubAgents } from "../sub-agents/sub-agents.ts";
import type { CoopTurns } from "./coop-turns.ts";
import type { InteractionBroker } from "./interactions.ts";

export interface ForgetParticipantDeps {
  readonly repo: Pick<SessionRepo, "children">;
  readonly rules: Pick<SessionRules, "forgetParticipant">;
  readonly outbox: Pick<Outbox, "items" | "take">;
  readonly interactions: Pick<InteractionBroker, "denyFor">;
  readonly coopTurns: Pick<CoopTurns, "actorOf">;
  readonly runs: Pick<Runs, "abandon">;
  readonly subAgents: Pick<SubAgents, "isInBackground" | "stopAgent">;
}

/** Ends what goes on for somebody who has left a shared session. What they wrote stays. */
export async function forgetParticipant(
  sessionId: string,
  participantId: string,
  deps: ForgetParticipantDeps,
): Promise<void> {
  const { repo, rules, outbox, interactions, coopTurns, runs, subAgents } = deps;
  rules.forgetParticipant(participantId);
  const theirs = outbox.items(sessionId).filter(({ author }) => author === participantId);
  outbox.take(sessionId, theirs);
  interactions.denyFor(sessionId, participantId);
  // The recorded actor outlives its turn, so this can also call abandon when that turn is already
  // over.
  if (coopTurns.actorOf(sessionId)?.participant?.id === participantId) runs.abandon(sessionId);
  // The first await comes here, so all the steps above have been called before the caller gets its
  // promise back.
  for (const { id, overrides } of await repo.children(sessionId)) {
    // A child is matched by the participant stored in its overrides, whoever's turn the parent is
    // on now.
    const isTheirs = overrides.coopActor === participantId;
    if (isTheirs && subAgents.isInBackground(sessionId, id)) subAgents.stopAgent(id);
  }
}
