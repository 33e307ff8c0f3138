import { createHash } from "node:crypto";
import { lentToolOf } from "@velmora/protocol/coop";
import { type PendingInteraction, PermissionRequest } from "@velmora/protocol/interactions";

/** More questions than anybody answers: a host can't fill the memory with them. */
const MAX_QUESTIONS = 10_000;

/**
 * The calls of their own connectors that a person allowed the session's host, one by one. What they
 * allow is what the question showed them, so a host can't ask for one call and make another.
 */
export class CallTickets {
  /** By the question's id. Null where the same question showed different calls, or was answered. */
  readonly #asked = new Map<string, string | null>();
  readonly #allowed = new Map<string, number>();

  /** Notes a question of the host that the person sees. */
  asked(question: PendingInteraction | null, participantId: string): void {
    if (question?.kind !== "permission" || question.approver !== participantId) return;
    const { data } = PermissionRequest.pick({ toolName: true, input: true }).safeParse(
      question.payload,
    );
    const tool = data && lentToolOf(data.toolName, participantId);
    const key = tool ? callKey(tool, data.input) : null;
    const known = this.#asked.get(question.id);
    if (known === undefined && this.#asked.size >= MAX_QUESTIONS) return;
    this.#asked.set(question.id, known === undefined || known === key ? key : null);
  }

  /**
   * The person answers a question. What they allow holds at once: the host may make the call before
   * it confirms the answer. Returns how to take it back when the host doesn't accept the answer.
   */
  answered(questionId: string, allows: boolean): () => void {
    const key = this.#asked.get(questionId);
    if (!key) return () => {};
    this.#asked.set(questionId, null);
    if (allows) this.#allowed.set(key, (this.#allowed.get(key) ?? 0) + 1);
    return () => {
      this.#asked.set(questionId, key);
      if (allows) this.#use(key);
    };
  }

  /** Uses up one allowance; false when there is none. */
  spend(tool: string, input: unknown): boolean {
    return this.#use(callKey(tool, input));
  }

  #use(key: string): boolean {
    const left = this.#allowed.get(key) ?? 0;
    if (left > 1) this.#allowed.set(key, left - 1);
    else this.#allowed.delete(key);
    return left > 0;
  }
}

const callKey = (tool: string, input: unknown): string =>
  createHash("sha256")
    .update(`${tool}\n${JSON.stringify(input ?? null)}`)
    .digest("hex");
