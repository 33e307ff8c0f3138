import type {
  ElicitationAnswer,
  ElicitationRequest,
  InteractionAnswer,
  PendingInteraction,
  PermissionAnswer,
  PermissionRequest,
  QuestionAnswer,
  QuestionRequest,
} from "@velmora/protocol/interactions";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { newId } from "../../store/new-id.ts";

/** What people are asked, by kind, and what they answer. */
interface Payloads {
  readonly permission: PermissionRequest;
  readonly question: QuestionRequest;
  readonly elicitation: ElicitationRequest;
}

interface Answers {
  readonly permission: PermissionAnswer;
  readonly question: QuestionAnswer;
  readonly elicitation: ElicitationAnswer;
}

export type InteractionKind = PendingInteraction["kind"];

/** What becomes of a permission card when its reply is stopped. */
export const STOPPED = {
  behavior: "deny",
  message: "The response was stopped.",
} as const satisfies PermissionAnswer;

export interface AskOptions {
  /** In a shared session, the participant who has to answer. */
  readonly approver?: string;
  /** How long the question stays open. */
  readonly timeoutMs?: number;
}

export interface InteractionBrokerDeps {
  /** Stores and announces the session's open question, or null once it closed. */
  readonly pendingChanged: (sessionId: string, pending: PendingInteraction | null) => Promise<void>;
  readonly now?: () => number;
}

interface OpenQuestion {
  readonly sessionId: string;
  readonly kind: InteractionKind;
  readonly payload: Payloads[InteractionKind];
  readonly approver: string | undefined;
  /** Answers false when the answer isn't one to this kind of question. */
  readonly settle: (answer: InteractionAnswer) => boolean;
  readonly cancel: () => void;
}

/**
 * Everything that a run asks people passes through here. A session shows one question at a time; the
 * others wait in the order in which they were asked.
 */
export class InteractionBroker {
  readonly #deps: InteractionBrokerDeps;
  readonly #queue = new KeyedQueue<string>();
  /** By interaction id. */
  readonly #open = new Map<string, OpenQuestion>();

  constructor(deps: InteractionBrokerDeps) {
    this.#deps = deps;
  }

  /** Answers `onAbort` when the question ends without a person's answer. */
  ask<Kind extends InteractionKind>(
    sessionId: string,
    kind: Kind,
    payload: Payloads[Kind],
    signal: AbortSignal,
    onAbort: Answers[Kind],
    options: AskOptions = {},
  ): Promise<Answers[Kind]> {
    return this.#queue.run(sessionId, async () => {
      if (signal.aborted) return onAbort;
      const { approver, timeoutMs } = options;
      const id = newId();
      const { promise, resolve } = Promise.withResolvers<Answers[Kind]>();
      const close = (answer: Answers[Kind]) => {
        this.#open.delete(id);
        resolve(answer);
      };
      const cancel = () => close(onAbort);
      const settle = (answer: InteractionAnswer) => {
        const fits = isAnswerTo(kind, answer);
        if (fits) close(answer);
        return fits;
      };
      signal.addEventListener("abort", cancel, { once: true });
      const timer = timeoutMs === undefined ? undefined : setTimeout(cancel, timeoutMs);
      // Before anybody hears of it, so that the quickest answer finds it.
      this.#open.set(id, { sessionId, kind, payload, approver, settle, cancel });
      try {
        const now = this.#deps.now ?? Date.now;
        await this.#deps.pendingChanged(sessionId, {
          kind,
          id,
          payload,
          ...(approver !== undefined && { approver }),
          ...(timeoutMs !== undefined && { expiresAt: now() + timeoutMs }),
        });
        return await promise;
      } finally {
        clearTimeout(timer);
        signal.removeEventListener("abort", cancel);
        this.#open.delete(id);
        await this.#deps.pendingChanged(sessionId, null);
      }
    });
  }

  /** False when the session has no such question open, or when the answer doesn't fit it. */
  respond(sessionId: string, interactionId: string, answer: InteractionAnswer): boolean {
    return this.#find(sessionId, interactionId)?.settle(answer) ?? false;
  }

  /** Ends the questions that only this participant could answer. */
  denyFor(sessionId: string, participantId: string): void {
    for (const question of this.#open.values()) {
      if (question.sessionId === sessionId && question.approver === participantId) {
        question.cancel();
      }
    }
  }

  asking(sessionId: string): boolean {
    return this.#openIn(sessionId) !== undefined;
  }

  kindOf(sessionId: string, interactionId: string): InteractionKind | null {
    return this.#find(sessionId, interactionId)?.kind ?? null;
  }

  payloadOf(sessionId: string, interactionId: string): Payloads[InteractionKind] | undefined {
    return this.#find(sessionId, interactionId)?.payload;
  }

  pendingOf(sessionId: string, interactionId: string): Pick<AskOptions, "approver"> | null {
    const question = this.#find(sessionId, interactionId);
    return question ? approverOf(question) : null;
  }

  /** Null when anybody who may speak for the host can answer; undefined when nothing is open. */
  openApprover(sessionId: string): string | null | undefined {
    const question = this.#openIn(sessionId);
    return question && (question.approver ?? null);
  }

  #find(sessionId: string, interactionId: string): OpenQuestion | undefined {
    const question = this.#open.get(interactionId);
    return question?.sessionId === sessionId ? question : undefined;
  }

  #openIn(sessionId: string): OpenQuestion | undefined {
    return this.#open.values().find((question) => question.sessionId === sessionId);
  }
}

const approverOf = ({ approver }: OpenQuestion) => (approver === undefined ? {} : { approver });

/** The field that only the answers to a kind of question have. */
const ANSWER_FIELDS = {
  permission: "behavior",
  question: "answers",
  elicitation: "action",
} as const satisfies Record<InteractionKind, string>;

function isAnswerTo<Kind extends InteractionKind>(
  kind: Kind,
  answer: InteractionAnswer,
): answer is InteractionAnswer & Answers[Kind] {
  return ANSWER_FIELDS[kind] in answer;
}
