import type { JudgedCall } from "../../permissions/permission-decision.ts";
import { redirectKey } from "../../permissions/review-verdict.ts";
import type { SessionMemory } from "../chat/session-memory.ts";

interface Redirect {
  /** The less intrusive way; may be empty. */
  readonly way: string;
  /** The reply whose call was redirected. */
  readonly messageId: string;
}

/** Knows which calls of a turn Auto mode has redirected. */
export class Redirects implements SessionMemory {
  readonly #redirects = new Map<string, Map<string, Redirect>>();

  add(sessionId: string, call: JudgedCall, redirect: Redirect): void {
    const redirects = this.#redirects.get(sessionId) ?? new Map<string, Redirect>();
    this.#redirects.set(sessionId, redirects.set(redirectKey(call), redirect));
  }

  /** The way that a later reply declines by making the same call again; undefined when none does. */
  declinedWay(sessionId: string, call: JudgedCall, messageId: string): string | undefined {
    const redirect = this.#redirects.get(sessionId)?.get(redirectKey(call));
    return redirect && redirect.messageId !== messageId ? redirect.way : undefined;
  }

  remove(sessionId: string, call: JudgedCall): void {
    this.#redirects.get(sessionId)?.delete(redirectKey(call));
  }

  runBegan(sessionId: string): void {
    this.#redirects.delete(sessionId);
  }

  runEnded(sessionId: string): void {
    this.#redirects.delete(sessionId);
  }

  letGo(sessionId: string): void {
    this.#redirects.delete(sessionId);
  }
}
