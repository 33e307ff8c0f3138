import { readdirSync, readFileSync } from "node:fs";
import { startWatcher, type Watcher } from "./watcher.ts";

const SWEEP_MS = 5_000;

/**
 * Everything that the runner started, so that nothing outlives it. Each process leads a session of
 * its own, named by its id, and what it starts stays in that session even after it has ended.
 */
export class Sessions {
  readonly #open = new Set<number>();
  readonly #withoutLeader = new Set<number>();
  #watcher: Watcher | null = null;
  #ending = false;
  #sweep: NodeJS.Timeout | null = null;

  started(session: number): void {
    this.#watcher ??= startWatcher();
    this.#watcher.started(session);
    this.#open.add(session);
    if (this.#ending) this.kill(session);
  }

  leaderEnded(session: number): void {
    if (!this.#open.has(session)) return;
    this.#withoutLeader.add(session);
    this.#sweep ??= setTimeout(() => this.#forgetEmpty(), SWEEP_MS);
  }

  /** Kills what is left of a session, whatever groups its shell made. */
  kill(session: number): void {
    if (this.#open.has(session)) killSessions(new Set([session]));
  }

  /** Also kills at once what is started from now on. */
  killAll(): void {
    this.#ending = true;
    killSessions(this.#open);
  }

  /** The system may give an empty session's id to a process that isn't ours. */
  #forgetEmpty(): void {
    this.#sweep = null;
    const living = new Set(groups().map(({ session }) => session));
    for (const session of this.#withoutLeader) {
      if (living.has(session) || isGroup(session)) continue;
      this.#withoutLeader.delete(session);
      this.#open.delete(session);
      this.#watcher?.ended(session);
    }
    if (this.#withoutLeader.size === 0) return;
    this.#sweep = setTimeout(() => this.#forgetEmpty(), SWEEP_MS);
  }
}

function killSessions(sessions: ReadonlySet<number>): void {
  const inside = groups().filter(({ session }) => sessions.has(session));
  for (const group of new Set([...sessions, ...inside.map(({ group }) => group)])) {
    try {
      process.kill(-group, "SIGKILL");
    } catch {
      // It has already gone.
    }
  }
}

function isGroup(group: number): boolean {
  try {
    process.kill(-group, 0);
    return true;
  } catch {
    return false;
  }
}

/** All process groups with their sessions; empty on systems without `/proc`. */
function groups(): { readonly group: number; readonly session: number }[] {
  return processIds().flatMap((id) => {
    try {
      const stat = readFileSync(`/proc/${id}/stat`, "latin1");
      // The program's name before these fields may itself hold blanks and brackets.
      const [, , group, session] = stat.slice(stat.lastIndexOf(") ") + 2).split(" ");
      return [{ group: Number(group), session: Number(session) }];
    } catch {
      return [];
    }
  });
}

function processIds(): string[] {
  try {
    return readdirSync("/proc").filter((name) => /^\d+$/.test(name));
  } catch {
    return [];
  }
}
