import type { Message } from "@velmora/protocol/messages";
import { escapeTags } from "@velmora/protocol/tags";
import { renderNote, type TemplateOverrides } from "../../prompts/template.ts";
import { todosOpen } from "../../prompts/todo-notes.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { requireSession } from "../chat/require-session.ts";
import type { Person, ResolvedModel, SessionHooks } from "../ports.ts";
import type { TurnResult } from "../turn/turn-options.ts";
import type { GoalChecks } from "./goals.ts";

const MAX_STOP_ROUNDS = 3;
const MAX_CONTINUE_ROUNDS = 4;
const MAX_GOAL_ROUNDS = 25;
const MAX_FINISH_ROUNDS = 3;
/** Rounds in a row without a tool call: the model has nothing more to do. */
const MAX_IDLE_ROUNDS = 2;

export interface Rounds {
  readonly repo: Pick<SessionRepo, "getRow" | "history">;
  readonly session: SessionRow;
  readonly model: ResolvedModel;
  readonly hooks: Pick<SessionHooks, "onStop">;
  readonly goals: GoalChecks;
  readonly person: (userId: string | null) => Promise<Person>;
  readonly clearGoal: (sessionId: string) => Promise<void>;
  readonly promptOverrides: () => TemplateOverrides;
  readonly signal: AbortSignal;
  /** Tells the model why it isn't done, and lets it go on. */
  readonly again: (note: string) => Promise<TurnResult>;
}

/** Sends a model back to work that ended its turn too early. Answers how the last turn ended. */
export async function furtherRounds(rounds: Rounds, first: TurnResult): Promise<TurnResult> {
  const afterHooks = await stopHookRounds(rounds, first);
  const afterTodos = await todoRounds(rounds, afterHooks);
  return goalRounds(rounds, afterTodos);
}

/**
 * The signal is checked as well as the result, since a stop may come after the turn has ended
 * normally.
 */
const endedWell = ({ signal }: Rounds, { stopReason }: TurnResult) =>
  stopReason === "end" && !signal.aborted;

async function stopHookRounds(rounds: Rounds, first: TurnResult): Promise<TurnResult> {
  let result = first;
  for (let round = 0; round < MAX_STOP_ROUNDS && endedWell(rounds, result); round++) {
    const reason = await rounds.hooks.onStop(round > 0, rounds.signal);
    // Only null lets the turn end; an empty reason still sends the model back.
    if (reason === null) break;
    result = await rounds.again(`Stop hook feedback: ${escapeTags(reason)}`);
  }
  return result;
}

async function todoRounds(rounds: Rounds, first: TurnResult): Promise<TurnResult> {
  const { repo, session, goals, person, promptOverrides, signal } = rounds;
  let result = first;
  let before: string | undefined;
  for (let round = 0; round < MAX_CONTINUE_ROUNDS && endedWell(rounds, result); round++) {
    // Read anew in each round, so that switching the preference off takes effect before the next
    // one.
    const { prefs } = await person(session.userId);
    if (!prefs.code.permanentGoalMode) break;
    const { todos } = await requireSession(repo, session.id);
    const note = todosOpen(todos, promptOverrides());
    const now = JSON.stringify(todos);
    // The list as JSON is compared with that of the round before: if a round left two open tasks
    // just as they were, no second one follows. `before` starts undefined, so the first comparison
    // can't match.
    if (note === null || now === before) break;
    if (await goals.endsAsking(session, signal)) break;
    before = now;
    result = await rounds.again(note);
  }
  return result;
}

async function goalRounds(rounds: Rounds, first: TurnResult): Promise<TurnResult> {
  const { repo, goals, clearGoal, model, signal } = rounds;
  let result = first;
  let idleRounds = 0;
  for (let round = 0; round < MAX_GOAL_ROUNDS && endedWell(rounds, result); round++) {
    // The person may set or clear the goal at any time.
    const session = await requireSession(repo, rounds.session.id);
    // An empty goal counts as none and so falls under the finish check.
    const goal = session.overrides.goal || null;
    // `round` also counts rounds that had a goal: if the goal is cleared after three or more of
    // them, the loop ends without asking `finishChecked`.
    if (!goal && (round >= MAX_FINISH_ROUNDS || !(await goals.finishChecked(session)))) break;
    const verdict = await goals.checkGoal(session, model, goal, signal);
    // The check itself takes time, so a stop during it must keep its verdict from starting another
    // turn or clearing the goal.
    if (signal.aborted || !verdict) break;
    if (verdict.met && goal) await clearGoal(session.id);
    if (verdict.met || verdict.needsPerson) break;

    // Taken before the round, so that the messages it adds can be told apart by id, wherever they
    // stand in the history.
    const known = new Set((await repo.history(session.id)).map(({ id }) => id));
    result = await rounds.again(goOnNote(rounds, goal, verdict.reason));
    const added = (await repo.history(session.id)).filter(({ id }) => !known.has(id));
    // Work resets the count, so only idle rounds in a row end the loop: work, idle, work, idle
    // goes on.
    idleRounds = added.some(isWork) ? 0 : idleRounds + 1;
    if (idleRounds >= MAX_IDLE_ROUNDS) break;
  }
  return result;
}

/** A summary may have taken the place of the turn's calls. */
const isWork = ({ kind, parts }: Message) =>
  kind === "compaction_summary" || parts.some(({ type }) => type === "tool_call");

/**
 * Goal and reason are free text put into a template, so both are escaped lest they pass for tags
 * of the note.
 */
function goOnNote({ promptOverrides }: Rounds, goal: string | null, reason: string): string {
  const vars = { reason: escapeTags(reason) };
  return goal
    ? renderNote("notes/goal-continue", { ...vars, goal: escapeTags(goal) }, promptOverrides())
    : renderNote("notes/finish-continue", vars, promptOverrides());
}
