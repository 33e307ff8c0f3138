import { randomUUID } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { startWatcher, type Watcher } from "./watcher.ts";

const SWEEP_MS = 5_000;

/**
 * The variable by which we know what a command started: it is inherited, also by what begins a
 * session of its own, as test browsers and many servers do.
 */
export const MARK = "RUNNER_MARK";

/**
 * Everything that the runner started, so that nothing outlives it. Each process leads a session of
 * its own, named by its id, and most of what it starts stays in that session even after it has ended.
 */
export class Sessions {
  /** Begins the marks of all commands of this runner. */
  readonly #runner = randomUUID();
  readonly #open = new Set<number>();
  readonly #withoutLeader = new Set<number>();
  #watcher: Watcher | null = null;
  #ending = false;
  #sweep: NodeJS.Timeout | null = null;

  newMark(): string {
    return `${this.#runner}/${randomUUID()}`;
  }

  started(session: number): void {
    this.#watcher ??= startWatcher(`${MARK}=${this.#runner}`);
    this.#watcher.started(session);
    this.#open.add(session);
    if (this.#ending) this.kill(session);
  }

  leaderEnded(session: number): void {
    if (!this.#open.has(session)) return;
    this.#withoutLeader.add(session);
    this.#sweep ??= setTimeout(() => this.#forgetEmpty(), SWEEP_MS);
  }

  /** Kills what is left of a session, whatever groups its shell made, and all that has the mark. */
  kill(session: number, mark?: string): void {
    killSessions(new Set(this.#open.has(session) ? [session] : []), mark);
  }

  /** Also kills at once what is started from now on. */
  killAll(): void {
    this.#ending = true;
    killSessions(this.#open, this.#runner);
  }

  /** The system may give an empty session's id to a process that isn't ours. */
  #forgetEmpty(): void {
    this.#sweep = null;
    const living = new Set(processes().map(({ session }) => session));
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

function killSessions(sessions: ReadonlySet<number>, mark?: string): void {
  const inside = processes().filter(
    ({ id, session }) => sessions.has(session) || (mark !== undefined && hasMark(id, mark)),
  );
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

function hasMark(id: string, mark: string): boolean {
  try {
    return readFileSync(`/proc/${id}/environ`, "latin1").includes(`${MARK}=${mark}`);
  } catch {
    // It has already gone, or is another person's.
    return false;
  }
}

interface Process {
  readonly id: string;
  readonly group: number;
  readonly session: number;
}

/** All processes; none on systems without `/proc`. */
function processes(): Process[] {
  return processIds().flatMap((id) => {
    try {
      const stat = readFileSync(`/proc/${id}/stat`, "latin1");
      // The program's name before these fields may itself hold blanks and brackets.
      const [, , group, session] = stat.slice(stat.lastIndexOf(") ") + 2).split(" ");
      return [{ id, group: Number(group), session: Number(session) }];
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
