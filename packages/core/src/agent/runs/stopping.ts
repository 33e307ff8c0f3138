import type { RunEvent } from "@velmora/protocol/domain";
import type { ArtifactRepo } from "../../artifacts/artifact-repo.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionEvents } from "../chat/events.ts";
import { isSideChat } from "../chat/side-chat.ts";
import type { Caller } from "../messages/messages.ts";
import type { Outbox } from "../messages/outbox.ts";
import { keptOnStop } from "../messages/outbox-rules.ts";
import type { CoopTurns } from "../people/coop-turns.ts";
import type { BackgroundTasks } from "../sub-agents/background-tasks.ts";
import type { SubAgents } from "../sub-agents/sub-agents.ts";
import type { Loops } from "./loops.ts";
import type { Notices } from "./notices.ts";
import type { RunSlot, Runs } from "./runs.ts";
import type { SessionStatuses } from "./session-status.ts";

export const STOP_GRACE_MS = 3_000;

export interface StoppingDeps {
  readonly repo: Pick<SessionRepo, "children" | "getRow" | "updateMessage">;
  readonly artifacts: Pick<ArtifactRepo, "forgetStates">;
  readonly runs: Runs;
  readonly events: Pick<SessionEvents, "emit" | "reply">;
  readonly outbox: Outbox;
  readonly notices: Pick<Notices, "deliverNotices" | "sessionsWaiting">;
  readonly coopTurns: Pick<CoopTurns, "hostParticipantId">;
  readonly subAgents: Pick<SubAgents, "parents" | "stopAgent" | "stopBackground">;
  readonly loops: Pick<Loops, "dispose" | "forget" | "stopped">;
  readonly tasks: Pick<BackgroundTasks, "dispose" | "forget">;
  readonly statuses: Pick<SessionStatuses, "set">;
  /** What tools keep open for a session closes. */
  readonly closeTools: (sessionId: string) => Promise<void>;
  readonly afterRun: (sessionId: string, stopped: boolean) => void;
  readonly asking: (sessionId: string) => boolean;
  readonly releaseComputer: (sessionId: string) => void;
  readonly warn: (message: string, error?: unknown) => void;
  /** How long a stopped run may take to end. */
  readonly graceMs: number;
}

/** Ends what goes on in sessions: for a person's Stop, for a deleted session, and at the very end. */
export class Stopping {
  readonly #deps: StoppingDeps;

  constructor(deps: StoppingDeps) {
    this.#deps = deps;
  }

  /** Settles when the session is free. Whoever stops drops what they have waiting, and no more. */
  async stop(sessionId: string, by?: Caller): Promise<void> {
    const { loops, outbox, coopTurns, subAgents } = this.#deps;
    // Its parent waits for a sub-agent, and has to know that there will be no report.
    subAgents.stopAgent(sessionId);
    loops.stopped(sessionId);
    const host = by ? await coopTurns.hostParticipantId(sessionId) : null;
    const items = outbox.items(sessionId);
    const kept = by ? keptOnStop(items, by.id, host) : [];
    outbox.take(
      sessionId,
      items.filter((item) => !kept.includes(item)),
    );
    outbox.dropInterrupting(sessionId);
    await this.#end(sessionId, () => subAgents.stopBackground(sessionId));
  }

  /** Ends the session's run alone. */
  readonly cutOff = (sessionId: string): Promise<void> => this.#end(sessionId);

  /** The backend ends: what is under way is stopped, and goes on when the person says so. */
  async stopAll(): Promise<void> {
    const { repo, runs, notices, subAgents, loops, tasks, statuses } = this.#deps;
    runs.close();
    loops.dispose();
    tasks.dispose();
    const running = runs.running();
    const working = new Set([...running, ...subAgents.parents()]);
    await Promise.all([...working].map((id) => this.stop(id)));
    await Promise.allSettled(notices.sessionsWaiting().map((id) => notices.deliverNotices(id)));
    const marks = running.map(async (id) => {
      const session = await repo.getRow(id);
      if (session?.parentSessionId === null) await statuses.set(id, "interrupted");
    });
    await Promise.allSettled(marks);
  }

  /** The session is about to be deleted, with its side chats. */
  async discard(sessionId: string): Promise<void> {
    const { repo, runs, artifacts, loops, tasks, closeTools, warn } = this.#deps;
    await runs.discard(sessionId, async () => {
      const children = await repo.children(sessionId);
      for (const { id } of children.filter(isSideChat)) await this.discard(id);
      loops.forget(sessionId);
      artifacts.forgetStates(sessionId);
      await this.stop(sessionId);
      await closeTools(sessionId).catch((error) =>
        warn("closing a deleted session's tools failed", error),
      );
      tasks.forget(sessionId);
      // Sub-agents have ended with the Stop, and are deleted with their parent.
      for (const { id } of await repo.children(sessionId)) await runs.discard(id, async () => {});
    });
  }

  async #end(sessionId: string, stopOthers = async () => {}): Promise<void> {
    const { runs, graceMs } = this.#deps;
    const slot = runs.slot(sessionId);
    slot?.controller.abort();
    const ended = await inTime(graceMs, Promise.all([slot?.done, stopOthers()]));
    if (!ended && slot) await this.#letGo(sessionId, slot);
  }

  /** The run waits for something that doesn't heed the Stop. The session goes on without it. */
  async #letGo(sessionId: string, slot: RunSlot): Promise<void> {
    const { repo, runs, events, statuses, asking, releaseComputer, afterRun, warn } = this.#deps;
    const reply = events.reply(sessionId);
    if (!runs.letGo(sessionId, slot)) return;
    const seconds = this.#deps.graceMs / 1_000;
    warn(`A stopped turn in session ${sessionId} did not end within ${seconds} s; it was let go.`);
    if (reply) {
      const { messageId, parts } = reply;
      await repo
        .updateMessage(messageId, { parts: [...parts], stopReason: "aborted" })
        .catch((error) => warn("a stopped reply couldn't be stored", error));
      const end = { usage: null, stopReason: "aborted", error: null };
      events.emit(sessionId, { type: "done", messageId, ...end } satisfies RunEvent);
    } else {
      // It may have left an old reply for a new one that nobody has been told of.
      events.emit(sessionId, { type: "branch" });
    }
    releaseComputer(sessionId);
    // The person may have sent the next message already.
    if (runs.isRunning(sessionId)) return;
    await statuses.set(sessionId, asking(sessionId) ? "waiting" : "idle");
    afterRun(sessionId, true);
  }
}

/** Whether the work ends within the time. */
async function inTime(ms: number, work: Promise<unknown>): Promise<boolean> {
  const { promise: tooLate, resolve } = Promise.withResolvers<boolean>();
  const timer = setTimeout(resolve, ms, false);
  try {
    return await Promise.race([work.then(() => true), tooLate]);
  } finally {
    clearTimeout(timer);
  }
}
