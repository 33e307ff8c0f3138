/*
 * Turns what is known about a session into one view that says who takes part, which role this
 * person has and whether co-op goes on. `coopView` works from a live state, a presence list and
 * the session's own summary, any of which may lack the answer, and falls back from one to the
 * next. Sessions that aren't shared get the constant `SOLO_COOP_CONTEXT`, so callers can read the
 * same fields either way.
 */
import type { CoopState, Participant, ParticipantRole } from "@velmora/protocol/coop";
import { isCoopMirror } from "@velmora/protocol/coop";
import type { SessionSummary } from "@velmora/protocol/domain";

/** Somebody of a shared session as this window names them. */
export interface PersonView {
  readonly id: string | null;
  readonly name: string;
  readonly avatar: string | null;
  readonly me: boolean;
  readonly left: boolean;
}

/** Who takes part in the open session, and what this person may do in it. */
export interface CoopView {
  readonly sessionId: string | null;
  readonly shared: boolean;
  readonly state: CoopState | null;
  readonly me: string | null;
  readonly role: ParticipantRole;
  readonly isHost: boolean;
  readonly hostId: string | null;
  readonly hostName: string;
  readonly people: readonly Participant[];
  /** The host can't be reached just now. */
  readonly hostAway: boolean;
  readonly ended: boolean;
  /** Without an id: the host. */
  person(id?: string | null): PersonView;
  /** Tells the others that this person is typing. */
  typing(): void;
}

const LEFT_PERSON_NAME = "Someone who left";

/**
 * Alone, a person counts as the host, so checks on `isHost` don't restrict them. It is one
 * constant object, which keeps its identity between calls.
 */
export const SOLO_COOP_CONTEXT: CoopView = {
  sessionId: null,
  shared: false,
  state: null,
  me: null,
  role: "host",
  isHost: true,
  hostId: null,
  hostName: "",
  people: [],
  hostAway: false,
  ended: false,
  person: () => ({ id: null, name: "You", avatar: null, me: true, left: false }),
  typing: () => {},
};

export interface CoopFacts {
  readonly session: SessionSummary | null;
  readonly state: CoopState | null;
  /** The latest presence list; absent until one arrived. */
  readonly present?: readonly Participant[] | undefined;
  readonly hostAway?: boolean | undefined;
  /** Everybody ever seen here, so that people who left keep their names. */
  readonly remembered: ReadonlyMap<string, Participant>;
}

export function coopView(facts: CoopFacts, typing: (me: string) => void): CoopView {
  const { session, state, present, remembered } = facts;
  if (!session || session.temporary) return SOLO_COOP_CONTEXT;

  // The presence list wins as soon as there is one, even when it is empty, because `??` passes
  // over only null and undefined.
  const people = present ?? state?.participants ?? [];
  // Before the state arrives, the role comes from the session's summary, and failing that from its
  // id: a mirror belongs to a guest, anything else to the host.
  const role = state?.role ?? session.coop?.role ?? (isCoopMirror(session.id) ? "editor" : "host");
  const isHost = role === "host";
  // For a host, no state or an ended one means an ordinary session again. Guests go on, so that
  // they still see a shared session that has ended.
  if (isHost && (!state || state.ended)) return SOLO_COOP_CONTEXT;

  const me = state?.me ?? null;
  const hostId = people.find((person) => person.role === "host")?.id ?? (isHost ? me : null);
  // Absence counts as removal only once a presence list and `me` are both known; otherwise every
  // guest would look removed while things load.
  const isRemoved = !isHost && present !== undefined && me !== null && !has(present, me);

  // The default applies to undefined only: `person()` is the host, while `person(null)` stays null
  // and names nobody.
  const person = (id: string | null = hostId): PersonView => {
    // Goes from the newest source to the oldest, so that a current name is preferred to a
    // remembered one. Being found here doesn't mean being present: `left` looks at `people` alone.
    const known =
      people.find((other) => other.id === id) ??
      state?.participants.find((other) => other.id === id) ??
      remembered.get(id ?? "");
    const isMe = id !== null && id === me;
    return {
      id,
      name: known?.name ?? (isMe ? "You" : LEFT_PERSON_NAME),
      avatar: known?.avatar ?? null,
      me: isMe,
      left: !has(people, id),
    };
  };

  return {
    sessionId: session.id,
    shared: true,
    state,
    me,
    role,
    isHost,
    hostId,
    hostName: hostName(people, session),
    people,
    hostAway: !isHost && !isRemoved && (facts.hostAway ?? state?.hostAway ?? false),
    ended: Boolean(state?.ended || session.coop?.ended || isRemoved),
    person,
    // Viewers send no typing sign, and neither does anybody whose id isn't known yet.
    typing: () => {
      if (me !== null && role !== "viewer") typing(me);
    },
  };
}

export const isCoopSession = (session: SessionSummary | null | undefined): boolean =>
  Boolean(session && (session.coop || isCoopMirror(session.id)));

export function hostName(
  people: readonly Participant[],
  session: SessionSummary | null | undefined,
): string {
  return people.find(({ role }) => role === "host")?.name ?? session?.coop?.hostName ?? "the host";
}

const has = (people: readonly Participant[], id: string | null) =>
  people.some((person) => person.id === id);
