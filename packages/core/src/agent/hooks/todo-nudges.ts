import { todoNudge } from "../../prompts/todo-notes.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { isTemporary } from "../../sessions/temporary.ts";
import type { SessionMemory } from "../chat/session-memory.ts";
import type { ChatServiceDeps } from "../ports.ts";

/** Reminds a model of its task list after so many calls that left the list alone. */
const NUDGE_CALLS = 10;

export interface TodoNudgesDeps extends Pick<ChatServiceDeps, "person" | "promptOverrides"> {
  readonly repo: Pick<SessionRepo, "getRow">;
}

/** Counts the calls of each session since its task list last changed. */
export class TodoNudges implements SessionMemory {
  readonly #deps: TodoNudgesDeps;
  readonly #calls = new Map<string, number>();

  constructor(deps: TodoNudgesDeps) {
    this.#deps = deps;
  }

  /** Counts the call; answers the note that is due with it, or null. */
  async noteFor(session: SessionRow, toolName: string): Promise<string | null> {
    const { id, parentSessionId, userId } = session;
    if (parentSessionId !== null || isTemporary(session)) return null;
    const calls = toolName === "TodoWrite" ? 0 : (this.#calls.get(id) ?? 0) + 1;
    this.#calls.set(id, calls % NUDGE_CALLS);
    if (calls < NUDGE_CALLS) return null;

    const { repo, person, promptOverrides } = this.#deps;
    if (!(await person(userId)).prefs.code.permanentGoalMode) return null;
    const todos = (await repo.getRow(id))?.todos ?? [];
    return todoNudge(todos, promptOverrides());
  }

  discard(sessionId: string): void {
    this.#calls.delete(sessionId);
  }
}
