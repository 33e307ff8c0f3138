import { defaultUserPrefs } from "@velmora/protocol/prefs";
import { expect, test } from "vitest";
import { call } from "../../sessions/made-message.ts";
import { newMessage } from "../../sessions/new-message.ts";
import { SessionRepo } from "../../sessions/session-repo.ts";
import { openDatabase } from "../../store/open-database.ts";
import { madeModel } from "../chat/made-model.ts";
import { furtherRounds, type Rounds } from "./further-rounds.ts";
import type { GoalChecks } from "./goals.ts";

const ended = { stopReason: "end", error: null, lastAssistantId: null } as const;
const NO_GOAL_CHECKS: GoalChecks = {
  finishChecked: async () => false,
  checkGoal: async () => null,
  endsAsking: async () => false,
};
const unmet = { met: false, needsPerson: false, reason: "No tests ran." };

/** Runs the rounds after a turn; `again` writes a reply, with a tool call while `calls` last. */
async function roundsAfter(changes: Partial<Rounds>, { goal = "", calls = 0, todos = 0 } = {}) {
  const repo = new SessionRepo(openDatabase(":memory:"));
  const { id } = await repo.create({ mode: "code", overrides: goal ? { goal } : {} });
  // Only the count differs between two such lists, which is enough for their JSON to differ.
  const open = (count: number) =>
    Array.from({ length: count }, (_, index) => ({
      content: `Task ${index}`,
      status: "pending" as const,
    }));
  await repo.update(id, { todos: open(todos) });
  const session = await repo.getRow(id);
  if (!session) throw new Error("The session is missing.");
  const notes: string[] = [];
  let callsLeft = calls;
  const prefs = defaultUserPrefs();
  prefs.code.permanentGoalMode = true;
  await furtherRounds(
    {
      repo,
      session,
      model: madeModel(() => []),
      hooks: { onStop: async () => null },
      goals: NO_GOAL_CHECKS,
      person: async () => ({ prefs, name: "", safeguards: "inherit" }),
      // Goes into the same list as the notes, so a test sees both that the goal was cleared and
      // that no round came before it.
      clearGoal: async () => void notes.push("goal cleared"),
      promptOverrides: () => new Map([["notes/todos-open", "todos"]]),
      signal: new AbortController().signal,
      again: async (note) => {
        notes.push(note);
        // The count drops after the comparison: with `calls` at 2 the first two replies carry a
        // tool call and later ones are empty.
        const parts = callsLeft-- > 0 ? [call("c")] : [];
        // The reply has to be stored, because the goal stage finds out from the history whether a
        // round did any work.
        await repo.appendMessage(newMessage(id, { role: "assistant", parts }));
        if (todos > 0) await repo.update(id, { todos: open(callsLeft) });
        return ended;
      },
      ...changes,
    },
    ended,
  );
  return notes;
}

test("a Stop hook sends the model back three times at most", async () => {
  const rounds: boolean[] = [];
  const onStop = async (again: boolean) => {
    rounds.push(again);
    return "Run the <env> tests";
  };
  const notes = await roundsAfter({ hooks: { onStop } });
  expect(notes).toEqual(Array(3).fill("Stop hook feedback: Run the ‹env> tests"));
  // The hook learns from the second call on that it has already sent the model back. The round
  // limit ends the loop before a fourth call.
  expect(rounds).toEqual([false, true, true]);
});

test("open tasks keep the model at work while it gets on with them", async () => {
  // The list shrinks from 9 to 8, 7 and 6, so progress never stops and the limit of four rounds
  // decides. With 2 tasks the list is empty after two rounds.
  expect(await roundsAfter({}, { todos: 9, calls: 9 })).toHaveLength(4);
  expect(await roundsAfter({}, { todos: 2, calls: 2 })).toHaveLength(2);
  const asks = { ...NO_GOAL_CHECKS, endsAsking: async () => true };
  expect(await roundsAfter({ goals: asks }, { todos: 2 })).toEqual([]);
});

// With two calls, rounds one and two do work, three and four are idle, and the second idle one
// ends it: 4 notes. With 99 calls no round is idle, so only the limits of 25 and 3 count.
test.each([
  ["with a goal and work to do", { goal: "Ship it", calls: 99 }, 25],
  ["with a goal, when the model does nothing twice in a row", { goal: "Ship it", calls: 2 }, 4],
  ["without a goal", { calls: 99 }, 3],
])("a failing check sends the model back %s", async (_, facts, count) => {
  const goals = {
    ...NO_GOAL_CHECKS,
    finishChecked: async () => true,
    checkGoal: async () => unmet,
  };
  const notes = await roundsAfter({ goals }, facts);
  expect(notes).toHaveLength(count);
  expect(notes[0]).toContain("No tests ran.");
});

test("a goal that is met is cleared, and one that needs the person ends the turn", async () => {
  const judged = (verdict: object) => ({
    goals: { ...NO_GOAL_CHECKS, checkGoal: async () => ({ ...unmet, ...verdict }) },
  });
  // The single entry shows that a met goal is cleared without another round. When the person is
  // needed, the goal stays set and nothing is sent.
  expect(await roundsAfter(judged({ met: true }), { goal: "Ship it" })).toEqual(["goal cleared"]);
  expect(await roundsAfter(judged({ needsPerson: true }), { goal: "Ship it" })).toEqual([]);
});
