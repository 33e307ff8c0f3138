import type { Participant } from "@velmora/protocol/coop";
import { type CoopState, type ModelsChoice, parsePeerModelRef } from "@velmora/protocol/coop";
import type { CoopContract, CoopWelcome } from "@velmora/protocol/coop-contract";
import type { RunEvent, SessionSnapshot, SessionSummary } from "@velmora/protocol/domain";
import type { PendingInteraction } from "@velmora/protocol/interactions";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { Caller } from "../lanes/strict-client.ts";
import { Lending } from "../peer-lane/lending.ts";
import { childSessionIds, isSessionId } from "./child-sessions.ts";
import { EventOrder } from "./event-order.ts";
import type { HostLink } from "./host-link.ts";
import type { Membership } from "./membership-repo.ts";

/** More sub-agents than any conversation has. */
const MAX_CHILDREN = 10_000;

/** One joined session, as this backend knows it: what its host last told, and what the person lends. */
export class Mirror {
  membership: Membership;
  /** Null until the host was reached. */
  link: HostLink | null = null;
  /** Ends the attempts to reach a host that was away at the start. */
  retries = new AbortController();
  welcome: CoopWelcome | null = null;
  /** The host has let the person in. */
  admitted = false;
  /** The host is there now, and was greeted. */
  connected = false;
  /** The room is gone, or closed to the person: only a new invite leads to the host again. */
  needsInvite = false;
  /** Whether a window shows the session. */
  watched = false;
  ended: boolean;
  state: CoopState | null = null;
  snapshot: SessionSnapshot | null = null;
  /** The number of the last event that the host sent. */
  seq = 0;
  readonly events = new EventOrder();
  /** The open question is the person's to answer. */
  waitingOnYou = false;
  readonly lending: Lending;
  /** The sub-agents and tracks of which the host told; the person may read them. */
  readonly children = new Set<string>();
  /** Those that a window shows. */
  readonly watchedChildren = new Map<string, EventOrder>();

  constructor(membership: Membership, models: ModelsChoice = "host") {
    this.membership = membership;
    this.ended = membership.endedAt !== null;
    this.lending = new Lending(models);
  }

  get id(): string {
    return this.membership.id;
  }

  /** Who the person is in the session. */
  get participantId(): string | null {
    return this.welcome?.participantId ?? this.state?.me ?? null;
  }

  /** The host, when it can be asked now. */
  get reachable(): Caller<typeof CoopContract> | null {
    const isOpen = !this.ended && this.connected && this.admitted;
    return isOpen ? (this.link?.client ?? null) : null;
  }

  /** The host; refuses with the reason why it can't be asked. */
  host(): Caller<typeof CoopContract> {
    const { hostName } = this.membership;
    if (this.ended) throw appError("not_found", "Co-op ended for this session.");
    if (this.needsInvite) {
      const lost = `This session can’t be reached any more. Ask ${hostName} for a new invite link.`;
      throw appError("host_away", lost);
    }
    if (!this.link || !this.connected) {
      const away = `${hostName}’s computer isn’t connected right now. It goes on when they’re back.`;
      throw appError("host_away", away);
    }
    if (!this.admitted) throw appError("forbidden", `Waiting for ${hostName} to let you in.`);
    return this.link.client;
  }

  /** The entry in the person's own sidebar. */
  summary(): SessionSummary {
    const { membership, state } = this;
    const waitingOnYou = !this.ended && this.waitingOnYou;
    return {
      id: membership.id,
      mode: membership.mode,
      workspaceId: null,
      permissionMode: null,
      title: membership.localTitle ?? membership.title,
      projectId: null,
      model: null,
      effort: null,
      connectorsOff: [],
      research: false,
      coop: {
        role: state?.role === "viewer" ? "viewer" : "editor",
        hostName: membership.hostName,
        participants: state?.participants.length ?? 2,
        mirror: true,
        waitingOnYou,
        ...(state?.hostedOn && { hostedOn: state.hostedOn }),
        ...(this.ended ? { ended: true } : this.needsInvite && { needsInvite: true }),
      },
      status: waitingOnYou ? "waiting" : "idle",
      pinnedAt: membership.pinnedAt,
      groupId: membership.groupId,
      archivedAt: membership.archivedAt,
      finishedUnseen: membership.finishedUnseenAt !== null,
      createdAt: membership.joinedAt,
      updatedAt: membership.joinedAt,
    };
  }

  /** The host's conversation under the person's own entry. */
  shown(snapshot: SessionSnapshot): SessionSnapshot {
    const { title, mode, model, effort, status } = snapshot.session;
    const session = { ...this.summary(), mode, model, effort, status };
    session.title = this.membership.localTitle ?? title;
    return { ...snapshot, session };
  }

  /** What was last seen of the conversation, with nothing in it that only goes on at the host. */
  offlineSnapshot(): SessionSnapshot {
    const session = this.summary();
    if (!this.snapshot) return { ...NO_MESSAGES, ...NOTHING_RUNS, session };
    session.title = this.membership.localTitle ?? this.snapshot.session.title;
    return { ...this.snapshot, ...NOTHING_RUNS, session, seq: this.seq };
  }

  /** The host's record for the person's windows, which know their model by its name here. */
  stateHere(state: CoopState): CoopState {
    const participants = this.participantsHere(state.participants, state.me);
    return { ...state, participants, lending: this.lending.connectors };
  }

  eventHere(event: RunEvent): RunEvent {
    if (event.type === "title") {
      return { ...event, title: this.membership.localTitle ?? event.title };
    }
    if (event.type !== "presence") return event;
    return { ...event, participants: this.participantsHere(event.participants) };
  }

  participantsHere(participants: readonly Participant[], me = this.participantId): Participant[] {
    return participants.map((participant) => {
      const own = participant.id === me ? parsePeerModelRef(participant.model ?? "") : null;
      return own ? { ...participant, model: own.ref } : participant;
    });
  }

  /** Lets the person open the sub-agents that the host named. */
  learn(told: unknown): void {
    for (const id of childSessionIds(told)) this.learnChild(id);
  }

  learnChild(id: string): void {
    if (!isSessionId(id) || id === this.membership.hostSessionId) return;
    if (this.children.size < MAX_CHILDREN) this.children.add(id);
  }

  /** Takes up what the session waits for; true when that changes whether the person is awaited. */
  questionOpen(question: PendingInteraction | null): boolean {
    const me = this.participantId;
    if (me) this.lending.tickets.asked(question, me);
    const before = this.waitingOnYou;
    this.waitingOnYou = question !== null && me !== null && this.#mayAnswer(question, me);
    return this.waitingOnYou !== before;
  }

  #mayAnswer({ approver }: PendingInteraction, me: string): boolean {
    const people = this.state?.participants ?? [];
    const host = people.find(({ role }) => role === "host")?.id;
    const asked = approver ?? host;
    if (asked === me) return true;
    const place = people.find(({ id }) => id === me);
    const answersForHost = place?.trusted === true && place.role !== "viewer";
    return answersForHost && asked !== undefined && asked === host;
  }
}

const NOTHING_RUNS = { streamingMessageId: null, pending: null, queued: null, phase: null };

const NO_MESSAGES = {
  messages: [],
  siblings: {},
  todos: [],
  tasks: [],
  toolOutput: {},
  context: null,
  compacting: false,
  outbox: [],
  seq: 0,
} satisfies Partial<SessionSnapshot>;
