import { lentToolOf } from "@velmora/protocol/coop";
import { askerOf } from "../chat/session-kinds.ts";
import type { CoopTurns } from "../people/coop-turns.ts";
import { type InteractionBroker, STOPPED } from "../people/interactions.ts";
import type { AuthorizeRequest } from "../ports.ts";
import type { AccessVerdict } from "../turn/turn-options.ts";

/** How long a question in a shared session waits for the one who has to answer it. */
export const COOP_QUESTION_TIMEOUT_MS = 5 * 60_000;

export interface LentCallsDeps {
  readonly coopTurns: Pick<CoopTurns, "actingIn">;
  readonly interactions: Pick<InteractionBroker, "ask">;
}

/**
 * Calls of the connectors that guests lend to a shared session. They serve their owner's turns
 * alone, and the owner approves each call: no rule, mode or hook of the host's has a say.
 */
export class LentCalls {
  readonly #deps: LentCallsDeps;

  constructor(deps: LentCallsDeps) {
    this.#deps = deps;
  }

  async askOwner({ session, call, signal }: AuthorizeRequest): Promise<AccessVerdict> {
    const owner = this.#deps.coopTurns.actingIn(session)?.participant;
    if (!owner || lentToolOf(call.name, owner.id) === null) {
      return { allow: false, message: "Only its owner’s turns can use a guest’s connector." };
    }
    const card = {
      callId: call.id,
      toolName: call.name,
      input: call.input,
      reason: `${owner.name}’s own connector: they approve each call.`,
      suggestedRule: "",
    };
    const { behavior, message } = await this.#deps.interactions.ask(
      askerOf(session),
      "permission",
      card,
      signal,
      STOPPED,
      { approver: owner.id, timeoutMs: COOP_QUESTION_TIMEOUT_MS },
    );
    if (behavior === "allow") return { allow: true };
    return {
      allow: false,
      message: message
        ? `They declined and said: ${message}`
        : "They declined this connector call. Do not retry it unchanged.",
    };
  }
}
