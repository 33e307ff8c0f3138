import type { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { type Message, messageText } from "@velmora/protocol/messages";
import { escapeTags } from "@velmora/protocol/tags";
import type { Clock } from "../clock.ts";
import { cutToEnd } from "../cut-text.ts";
import { withoutBlocked } from "../sessions/blocked-messages.ts";
import type { SessionRepo } from "../sessions/session-repo.ts";
import type { SessionRow } from "../sessions/session-row.ts";
import type { ApplyContext } from "./apply-op.ts";
import type { MemoryAccess } from "./memory-access.ts";
import { MemoryLimitError } from "./memory-errors.ts";
import { memoryMaterial } from "./memory-material.ts";
import type { ChangeRequest, MemoryModelDeps } from "./memory-model.ts";
import { type MemoryProject, type MemoryRepo, visibleIn } from "./memory-repo.ts";
import type { ModelOp } from "./model-ops.ts";

/** How long a conversation has to be quiet before it is read. */
const MEMORY_IDLE_MS = 10 * 60_000;
const CATCH_UP_MS = 30 * 24 * 60 * 60_000;
const TRANSCRIPT_CHARS = 16_000;
const MAX_OUTPUT_TOKENS = 8_000;

export interface BackgroundUpdatesDeps extends Pick<MemoryModelDeps, "limit"> {
  readonly repo: MemoryRepo;
  readonly sessions: Pick<SessionRepo, "getRow" | "branch">;
  readonly access: (session: SessionRow) => MemoryAccess;
  /** Whether several people write in the conversation now. */
  readonly isShared: (sessionId: string) => boolean;
  /** False when a conversation surely holds nothing to remember, else null. */
  readonly worthRemembering: (transcript: string) => Promise<false | null>;
  readonly onError: (message: string, error: unknown) => void;
  /** One change of a person's memory after another. */
  readonly changes: KeyedQueue<string>;
  readonly ask: (request: ChangeRequest) => Promise<ModelOp[]>;
  readonly apply: (ops: readonly ModelOp[], context: ApplyContext) => void;
  readonly clock: Pick<Clock, "now" | "sleep">;
}

type OwnSession = SessionRow & { readonly userId: string };

const isOwned = (session: SessionRow): session is OwnSession => session.userId !== null;

/** Reads conversations once they have gone quiet, and keeps what is worth remembering. */
export class BackgroundUpdates {
  readonly #deps: BackgroundUpdatesDeps;
  readonly #waiting = new Map<
    string,
    { readonly userId: string; readonly wait: AbortController }
  >();

  constructor(deps: BackgroundUpdatesDeps) {
    this.#deps = deps;
  }

  turnEnded(session: SessionRow): void {
    const { access, clock, onError } = this.#deps;
    const { id, userId, parentSessionId } = session;
    if (userId === null || parentSessionId !== null) return;
    try {
      if (!access(session).generate) return;
    } catch (error) {
      onError("scheduling a memory update failed", error);
      return;
    }
    this.#deps.repo.expectReading(userId, id);
    this.#stopWaiting(id);
    const wait = new AbortController();
    this.#waiting.set(id, { userId, wait });
    void clock.sleep(MEMORY_IDLE_MS, wait.signal).then(() => {
      if (!wait.signal.aborted) this.#start(id);
    });
  }

  /** Takes up what the last end of the backend came before. */
  async catchUp(): Promise<void> {
    const { repo, sessions, clock } = this.#deps;
    for (const id of repo.unreadSessions(clock.now() - CATCH_UP_MS)) {
      const session = await sessions.getRow(id);
      if (session) this.turnEnded(session);
    }
  }

  /** Whoever begins a new conversation is done with the others for now. */
  sessionStarted(userId: string): void {
    for (const [id, waiting] of [...this.#waiting]) {
      if (waiting.userId === userId) this.#start(id);
    }
  }

  /** Updates that have begun go on. */
  dispose(): void {
    for (const id of [...this.#waiting.keys()]) this.#stopWaiting(id);
  }

  #stopWaiting(sessionId: string): void {
    this.#waiting.get(sessionId)?.wait.abort();
    this.#waiting.delete(sessionId);
  }

  #start(sessionId: string): void {
    this.#stopWaiting(sessionId);
    this.#learn(sessionId).catch((error: unknown) =>
      this.#deps.onError("the background memory update failed", error),
    );
  }

  async #learn(sessionId: string): Promise<void> {
    const { repo, sessions, limit, worthRemembering, changes } = this.#deps;
    const session = await this.#open(sessionId);
    if (!session) return;
    const { messages } = await sessions.branch(sessionId);
    const last = messages.at(-1);
    if (!last) return;

    const news = withoutBlocked(unread(messages, repo.progress(sessionId)));
    const hasNews = news.some(({ role, parts }) => role === "user" && messageText(parts).trim());
    // Decision models may cost money too.
    if (hasNews && (await limit(session.userId))) return;
    const transcript = transcriptOf(news);
    const isWorthIt = hasNews && (await worthRemembering(transcript).catch(() => null)) !== false;
    const isRead = isWorthIt
      ? await changes.run(session.userId, () => this.#update(sessionId, transcript))
      : (await this.#open(sessionId)) !== null;
    if (isRead) repo.setProgress(session.userId, sessionId, last.id);
  }

  /** The conversation as it is now, while the system may learn from it. */
  async #open(sessionId: string): Promise<OwnSession | null> {
    const { sessions, access, isShared } = this.#deps;
    const session = await sessions.getRow(sessionId);
    if (!session || !isOwned(session) || isShared(sessionId)) return null;
    return access(session).generate ? session : null;
  }

  /** False when the conversation has to be read again another time. */
  async #update(sessionId: string, transcript: string): Promise<boolean> {
    const { repo, access, ask, apply } = this.#deps;
    // Other changes of the person's memory may have gone first, for minutes.
    const session = await this.#open(sessionId);
    if (!session) return false;
    const { userId, projectId } = session;
    const { sensitive } = access(session);
    const entries = repo
      .list(userId)
      .filter((entry) => visibleIn(entry, projectId) && (sensitive || !entry.sensitive));
    const project = repo.projects(userId).find((each) => each.id === projectId);
    let ops: ModelOp[];
    try {
      ops = await ask({
        userId,
        task: taskOf(project),
        material: memoryMaterial(entries, project ? [project] : [], "transcript", transcript),
        sensitive,
        maxOutputTokens: MAX_OUTPUT_TOKENS,
        priority: "background",
        session,
      });
    } catch (error) {
      if (error instanceof MemoryLimitError) return false;
      throw error;
    }
    // The model may have taken minutes, in which the person deleted the conversation or turned
    // remembering off.
    const still = await this.#open(sessionId);
    if (!still) return false;
    apply(ops, {
      userId,
      source: "background",
      sessionId,
      sensitive: access(still).sensitive,
      scope: projectId,
    });
    return true;
  }
}

/**
 * What was said since the last reading, or all of it when the person has gone to another branch.
 * Messages with an author come from a shared conversation: they may be somebody else's.
 */
function unread(messages: readonly Message[], through: string | null): Message[] {
  const read = messages.findIndex(({ id }) => id === through);
  return messages
    .slice(read + 1)
    .filter(({ kind, role, author }) => kind === "normal" && role !== "tool" && !author);
}

function transcriptOf(messages: readonly Message[]): string {
  const transcript = messages
    .map(({ role, parts }) => {
      const speaker = role === "user" ? "Person" : "Assistant";
      return `${speaker}: ${messageText(parts).trim()}`;
    })
    .join("\n\n");
  return transcript.length > TRANSCRIPT_CHARS
    ? `[… earlier part left out]\n${cutToEnd(transcript, TRANSCRIPT_CHARS)}`
    : transcript;
}

function taskOf(project: MemoryProject | undefined): string {
  const place = project
    ? `The conversation belongs to their Velmora project "${escapeTags(project.name)}" (id ${project.id}): what matters only for that project goes into a \`project\` entry for it, which only that project's chats read; what is about the person goes where it always does`
    : "The conversation is in no project: use no `project` entries";
  return `the newest part of a conversation they had with you. Keep only what is worth remembering for later conversations; most conversations hold little or nothing of that. ${place}`;
}
