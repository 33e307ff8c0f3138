import type {
  ElicitationAnswer,
  ElicitationRequest,
  InteractionAnswer,
} from "@velmora/protocol/interactions";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import { requireSession } from "../chat/require-session.ts";
import { askerOf } from "../chat/session-kinds.ts";
import { type Caller, isGuest } from "../messages/messages.ts";
import type { CoopParticipant } from "../ports.ts";
import type { CoopTurns } from "./coop-turns.ts";
import type { InteractionBroker } from "./interactions.ts";

export interface AnsweringDeps {
  readonly repo: Pick<SessionRepo, "getRow">;
  readonly interactions: InteractionBroker;
  readonly coopTurns: Pick<CoopTurns, "hostParticipantId">;
}

/** Decides who answers a run's questions, and hands their answers on. */
export class Answering {
  readonly #deps: AnsweringDeps;

  constructor(deps: AnsweringDeps) {
    this.#deps = deps;
  }

  /** A trusted guest speaks for the host, but for no other guest. */
  async mayRespond(sessionId: string, interactionId: string, by: CoopParticipant) {
    const { interactions, coopTurns } = this.#deps;
    const question = interactions.pendingOf(sessionId, interactionId);
    if (!question) return true;
    const host = await coopTurns.hostParticipantId(sessionId);
    const approver = question.approver ?? host;
    return by.id === approver || (by.trusted && by.role !== "viewer" && approver === host);
  }

  /** False when nobody waits for such an answer any more. */
  respond(sessionId: string, interactionId: string, answer: InteractionAnswer, by?: Caller) {
    return this.#deps.interactions.respond(
      sessionId,
      interactionId,
      isGuest(by) ? onlyForSession(answer) : answer,
    );
  }

  /** The participant for whom the open question is, or null when there is none. */
  async waitingFor(sessionId: string): Promise<string | null> {
    const { interactions, coopTurns } = this.#deps;
    const approver = interactions.openApprover(sessionId);
    if (approver === undefined) return null;
    return approver ?? coopTurns.hostParticipantId(sessionId);
  }

  /** Asks for what a connector needs to go on with a call. */
  async elicit(
    sessionId: string,
    request: ElicitationRequest,
    signal: AbortSignal,
  ): Promise<ElicitationAnswer> {
    const { repo, interactions } = this.#deps;
    const asker = askerOf(await requireSession(repo, sessionId));
    return interactions.ask(asker, "elicitation", request, signal, { action: "cancel" });
  }
}

/** A guest's approval never becomes a rule of the host's project or of the host. */
function onlyForSession(answer: InteractionAnswer): InteractionAnswer {
  return "behavior" in answer && answer.remember ? { ...answer, remember: "session" } : answer;
}
