import type { ClientKind } from "@velmora/protocol/accounts";
import { accountParticipant } from "@velmora/protocol/coop";
import type { CoopFacts } from "../../prompts/turn-note.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { SessionMemory } from "../chat/session-memory.ts";
import type { Senders } from "../context/prepare-history.ts";
import type { CoopParticipant, CoopPort } from "../ports.ts";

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

export interface CoopTurnsDeps {
  readonly repo: Pick<SessionRepo, "getRow">;
  readonly coop: Pick<CoopPort, "rootOf">;
}

/** Knows for whom each session's turns run. Every turn is its owner's as long as guests have none. */
export class CoopTurns implements SessionMemory {
  readonly #deps: CoopTurnsDeps;
  /** Of each session's latest turn, also when that has ended. */
  readonly #actors = new Map<string, TurnActor>();
  /** Who asked for the coming turn, where that isn't the writer of the message it answers. */
  readonly #asked = new Map<string, AskedParticipant>();
  /** Sessions whose turn took in a message of somebody else than the host and its actor. */
  readonly #guestJoined = new Set<string>();
  readonly #apps = new Map<string, ClientKind>();

  constructor(deps: CoopTurnsDeps) {
    this.#deps = deps;
  }

  /** Chooses for whom the session's coming turn runs. */
  async turnActor(session: SessionRow): Promise<TurnActor> {
    this.#asked.delete(session.id);
    const actor = soloActor(session.userId);
    this.#actors.set(session.id, actor);
    return actor;
  }

  actorOf(sessionId: string): TurnActor | undefined {
    return this.#actors.get(sessionId);
  }

  ask(sessionId: string, participant: AskedParticipant): void {
    this.#asked.set(sessionId, participant);
  }

  guestJoins(sessionId: string): void {
    this.#guestJoined.add(sessionId);
  }

  hasGuestJoined(sessionId: string): boolean {
    return this.#guestJoined.has(sessionId);
  }

  heardFrom(sessionId: string, app: ClientKind): void {
    this.#apps.set(sessionId, app);
  }

  /** Where the person last wrote from. */
  appOf(sessionId: string): ClientKind | undefined {
    return this.#apps.get(sessionId);
  }

  /** Who takes part, for the note that tells the model; undefined where nobody else can write. */
  roster(_sessionId: string): CoopFacts | undefined {
    return undefined;
  }

  /** The names by participant id that mark who wrote what; undefined where nobody else can write. */
  senders(_sessionId: string): Senders | undefined {
    return undefined;
  }

  /** The host of a session, who is also the writer of messages without an author. */
  async hostParticipantId(sessionId: string): Promise<string | null> {
    const root = await this.#deps.repo.getRow(this.#deps.coop.rootOf(sessionId));
    return root?.userId ? accountParticipant(root.userId) : null;
  }

  runBegan(sessionId: string): void {
    this.#guestJoined.delete(sessionId);
  }

  discard(sessionId: string): void {
    this.#actors.delete(sessionId);
    this.#asked.delete(sessionId);
    this.#guestJoined.delete(sessionId);
    this.#apps.delete(sessionId);
  }
}
