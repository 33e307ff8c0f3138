import type { SessionSummary } from "@velmora/protocol/domain";

/** What somebody who looks elsewhere wants to hear of a session. */
export type SessionNews = "input" | "finished" | "failed";

type Knock = NonNullable<NonNullable<SessionSummary["coop"]>["knocking"]>[number];

interface Known {
  readonly status: SessionSummary["status"];
  readonly waitingOnYou: boolean;
  readonly knocks: ReadonlySet<string>;
}

export function sessionTransition(
  previous: SessionSummary["status"] | undefined,
  next: SessionSummary["status"],
): SessionNews | null {
  if (previous === "running" && next === "waiting") return "input";
  if (previous !== "running" && previous !== "waiting") return null;
  if (next === "idle") return "finished";
  return next === "error" ? "failed" : null;
}

/** Remembers how sessions were, to tell what is new about them. */
export class SessionChanges {
  readonly #known = new Map<string, Known>();

  /** How a session is when the window first hears of it, which is no news. */
  seed(sessions: readonly SessionSummary[]): void {
    for (const session of sessions)
      if (!this.#known.has(session.id)) this.#known.set(session.id, known(session));
  }

  changed(session: SessionSummary): { news: SessionNews | null; knocks: readonly Knock[] } {
    const before = this.#known.get(session.id);
    const now = known(session);
    this.#known.set(session.id, now);
    let news = sessionTransition(before?.status, session.status);
    // In a shared session the question may be somebody else's.
    if (session.coop?.waitingOnYou !== undefined) {
      if (news === "input") news = null;
      if (now.waitingOnYou && !before?.waitingOnYou) news = "input";
    }
    const knocks = knocksOf(session).filter(({ id }) => !before?.knocks.has(id));
    return { news, knocks };
  }
}

const knocksOf = ({ coop }: SessionSummary): readonly Knock[] =>
  (coop?.role === "host" && coop.knocking) || [];

const known = (session: SessionSummary): Known => ({
  status: session.status,
  waitingOnYou: session.coop?.waitingOnYou ?? false,
  knocks: new Set(knocksOf(session).map(({ id }) => id)),
});
