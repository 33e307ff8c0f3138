import type { ClientKind } from "@velmora/protocol/accounts";
import { accountParticipant, parseAnswerWith } from "@velmora/protocol/coop";
import type { Message } from "@velmora/protocol/messages";
import { escapeTags, MESSAGE_TAGS } from "@velmora/protocol/tags";
import type { CoopFacts } from "../../prompts/turn-note.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { askerOf } from "../chat/session-kinds.ts";
import type { SessionMemory } from "../chat/session-memory.ts";
import type { Senders } from "../context/prepare-history.ts";
import type { CoopPort } from "../ports.ts";
import { answerWithProblem } from "./answer-with.ts";
import { type AskedParticipant, actorFor, soloActor, type TurnActor } from "./turn-actor.ts";

export interface CoopTurnsDeps {
  readonly repo: Pick<SessionRepo, "getMessage" | "getRow">;
  readonly coop: Pick<CoopPort, "isShared" | "list" | "participant" | "rootOf" | "settings">;
}

/** Knows for whom each session's turns run, and who takes part. */
export class CoopTurns implements SessionMemory {
  readonly #deps: CoopTurnsDeps;
  /** Of each session's latest turn, also when that has ended. */
  readonly #actors = new Map<string, TurnActor>();
  /**
   * Who asked for the coming turn, where that isn't the writer of the message it answers. Null is the
   * session's owner.
   */
  readonly #asked = new Map<string, AskedParticipant | null>();
  /** Sessions whose turn took in a guest's message. */
  readonly #guestJoined = new Set<string>();
  /** Sub-agents that were started in a guest's turn. */
  readonly #guestAgents = new Set<string>();
  readonly #apps = new Map<string, ClientKind>();

  constructor(deps: CoopTurnsDeps) {
    this.#deps = deps;
  }

  /**
   * Chooses for whom the session's coming turn runs. Null when that is somebody who has left or may
   * only watch by now: nobody else takes their place, least of all the host.
   */
  async turnActor(session: SessionRow): Promise<TurnActor | null> {
    const { repo, coop } = this.#deps;
    const asked = this.#asked.get(session.id);
    this.#asked.delete(session.id);
    const rootId = coop.rootOf(session.id);
    const root = rootId === session.id ? session : await repo.getRow(rootId);
    const host = root?.userId ?? session.userId;
    const opener = await this.#openedBy(session, asked);
    // Nothing waits from here on: whoever leaves now finds the turn that is theirs.
    const actor = this.#actorNow(session, rootId, host, opener);
    if (actor) this.#actors.set(session.id, actor);
    return actor;
  }

  actorOf(sessionId: string): TurnActor | undefined {
    return this.#actors.get(sessionId);
  }

  /** For whom a session works now. A sub-agent that has had no turn works for its parent's. */
  actingIn(session: SessionRow): TurnActor | undefined {
    return this.#actors.get(session.id) ?? this.#actors.get(askerOf(session));
  }

  /** Whether the session acts with a guest's permissions. */
  isGuestTurn(session: SessionRow): boolean {
    const actor = this.actingIn(session);
    return (
      (actor?.shared === true && actor.participant?.role !== "host") ||
      this.#guestJoined.has(askerOf(session)) ||
      this.#guestJoined.has(session.id) ||
      this.#guestAgents.has(session.id)
    );
  }

  /** Whether somebody is in a shared session, and may do more than watch. */
  takesPart(sessionId: string, participantId: string): boolean {
    const { coop } = this.#deps;
    const place = coop.isShared(sessionId)
      ? coop.participant(coop.rootOf(sessionId), participantId)
      : null;
    return place !== null && place.role !== "viewer";
  }

  ask(sessionId: string, participant: AskedParticipant | undefined): void {
    this.#asked.set(sessionId, participant ?? null);
  }

  guestJoins(sessionId: string): void {
    this.#guestJoined.add(sessionId);
  }

  hasGuestJoined(sessionId: string): boolean {
    return this.#guestJoined.has(sessionId);
  }

  /** The sub-agent works for a guest, and goes on doing so when the turn that started it has ended. */
  worksForGuest(childId: string): void {
    this.#guestAgents.add(childId);
  }

  heardFrom(sessionId: string, app: ClientKind): void {
    this.#apps.set(sessionId, app);
  }

  /** Where the person last wrote from. */
  appOf(sessionId: string): ClientKind | undefined {
    return this.#apps.get(sessionId);
  }

  /** Who takes part, for the note that tells the model; undefined where nobody else can write. */
  roster(sessionId: string): CoopFacts | undefined {
    if (!this.#actors.get(sessionId)?.shared) return undefined;
    const people = this.#deps.coop.list(sessionId);
    const marks = { host: " (host)", editor: "", viewer: " (watching)" };
    const named = people.map(({ name, role }) => escapeTags(name + marks[role], MESSAGE_TAGS));
    const host = people.find(({ role }) => role === "host");
    return {
      roster: people.map(({ id, name, role }) => `${id}|${name}|${role}`).join(","),
      people: named.join(", "),
      host: escapeTags(host?.name ?? "The host", MESSAGE_TAGS),
    };
  }

  /** The names by participant id that mark who wrote what; undefined where nobody else can write. */
  senders(sessionId: string): Senders | undefined {
    if (!this.#actors.get(sessionId)?.shared) return undefined;
    const senders = new Map<string, { readonly name: string; readonly host: boolean }>();
    for (const { id, name, role } of this.#deps.coop.list(sessionId)) {
      const sender = { name, host: role === "host" };
      senders.set(id, sender);
      // A message without an author is the host's.
      if (sender.host) senders.set("", sender);
    }
    return senders;
  }

  /** The host of a session, who is also the writer of messages without an author. */
  async hostParticipantId(sessionId: string): Promise<string | null> {
    const root = await this.#deps.repo.getRow(this.#deps.coop.rootOf(sessionId));
    return root?.userId ? accountParticipant(root.userId) : null;
  }

  /** Whoever asked for a turn that never came didn't ask for this one. */
  turnStarting(sessionId: string): void {
    this.#asked.delete(sessionId);
  }

  runBegan(sessionId: string): void {
    this.#guestJoined.delete(sessionId);
  }

  discard(sessionId: string): void {
    this.#actors.delete(sessionId);
    this.#asked.delete(sessionId);
    this.#guestJoined.delete(sessionId);
    this.#guestAgents.delete(sessionId);
    this.#apps.delete(sessionId);
  }

  #actorNow(
    session: SessionRow,
    rootId: string,
    host: string | null,
    { id, answerWith }: Opener,
  ): TurnActor | null {
    const { coop } = this.#deps;
    const hostId = host === null ? null : accountParticipant(host);
    const isHost = id === null || id === hostId;
    if (!coop.isShared(session.id)) return isHost ? soloActor(session.userId) : null;
    const openerId = id ?? hostId;
    const who = openerId === null ? null : coop.participant(rootId, openerId);
    if (!who) return isHost ? soloActor(session.userId) : null;
    if (who.role === "viewer") return null;

    const settings = coop.settings(rootId);
    // What was allowed when they asked may not be any more; then their usual model answers.
    const mayChoose = answerWith !== undefined && !answerWithProblem(answerWith, who, settings);
    const actor = actorFor(host, mayChoose ? { ...who, answerWith } : who);
    const source = (mayChoose && parseAnswerWith(answerWith)?.source) || who.models;
    if (who.role === "host" || source === "host" || settings.allowGuestModels) return actor;
    const problem = `${who.name} answers with their own models, but the host hasn’t agreed to send this session to guests’ own models.`;
    return { ...actor, problem };
  }

  async #openedBy(
    session: SessionRow,
    asked: AskedParticipant | null | undefined,
  ): Promise<Opener> {
    if (asked !== undefined) return asked ?? { id: null };
    const { coopActor } = session.overrides;
    if (coopActor !== undefined) return { id: coopActor };
    const opening = await this.#openingOf(session);
    return { id: opening?.author ?? null, answerWith: opening?.answerWith };
  }

  /** The last message that somebody wrote, also when only a summary of it is left for the model. */
  async #openingOf({ headMessageId }: SessionRow): Promise<Message | null> {
    let message: Message | null | undefined;
    for (let id = headMessageId; id !== null; id = message.parentId) {
      message = await this.#deps.repo.getMessage(id);
      if (!message) return null;
      if (message.role === "user" && message.kind === "normal") return message;
    }
    return null;
  }
}

/** The participant for whom the coming turn is, with the model that they asked for. */
interface Opener {
  /** Null is the host. */
  readonly id: string | null;
  readonly answerWith?: string | undefined;
}
