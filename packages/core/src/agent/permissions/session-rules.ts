import type { SessionMemory } from "../chat/session-memory.ts";
import type { TurnActor } from "../people/turn-actor.ts";

/** What people allowed for as long as a session lives, each participant of a shared one apart. */
export class SessionRules implements SessionMemory {
  /** By rule key. */
  readonly #remembered = new Map<string, readonly string[]>();
  /** Folders outside the workspace that the agent may look into. Never for credentials. */
  readonly #looks = new Map<string, readonly string[]>();

  remembered(key: string): readonly string[] {
    return this.#remembered.get(key) ?? [];
  }

  looks(key: string): readonly string[] {
    return this.#looks.get(key) ?? [];
  }

  remember(key: string, rule: string): void {
    add(this.#remembered, key, rule);
  }

  allowLook(key: string, rule: string): void {
    add(this.#looks, key, rule);
  }

  /** The participant left a session: nothing that was allowed to them holds any longer. */
  forgetParticipant(participantId: string): void {
    this.#forget((key) => key.endsWith(`\n${participantId}`));
  }

  discard(sessionId: string): void {
    this.#forget((key) => key === sessionId || key.startsWith(`${sessionId}\n`));
  }

  #forget(isGone: (key: string) => boolean): void {
    for (const rules of [this.#remembered, this.#looks]) {
      for (const key of rules.keys()) if (isGone(key)) rules.delete(key);
    }
  }
}

/** By this key, the approvals of one participant are kept apart from everybody else's. */
export function ruleKey(sessionId: string, actor: TurnActor | undefined): string {
  return actor?.shared && actor.participant ? `${sessionId}\n${actor.participant.id}` : sessionId;
}

function add(rules: Map<string, readonly string[]>, key: string, rule: string): void {
  const known = rules.get(key) ?? [];
  if (!known.includes(rule)) rules.set(key, [...known, rule]);
}
