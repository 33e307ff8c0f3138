import { createHash, randomUUID } from "node:crypto";
import type { Exchange } from "./exchange.ts";

/** A sign-in page on which the person agrees at once, and the codes that it gave out. */
export class AuthorizationCodes {
  readonly #challenges = new Map<string, string>();

  /** Sends the browser back with a code, which only the verifier of this request's challenge redeems. */
  agree(exchange: Exchange, callback: string): void {
    const { query } = exchange.log;
    const challenge = query.get("code_challenge");
    if (!challenge || query.get("code_challenge_method") !== "S256") {
      exchange.send(400, "code_challenge with the method S256 is required");
      return;
    }
    const back = new URL(callback);
    back.searchParams.set("code", this.issue(challenge));
    const state = query.get("state");
    if (state) back.searchParams.set("state", state);
    exchange.send(302, "", { location: back.href });
  }

  issue(challenge: string): string {
    const code = `code-${randomUUID()}`;
    this.#challenges.set(code, challenge);
    return code;
  }

  /** Each code counts once. */
  redeem(code: unknown, verifier: unknown): boolean {
    if (typeof code !== "string" || typeof verifier !== "string") return false;
    const challenge = this.#challenges.get(code);
    this.#challenges.delete(code);
    return challenge === challengeOf(verifier);
  }
}

export function challengeOf(verifier: string): string {
  return createHash("sha256").update(verifier).digest("base64url");
}
