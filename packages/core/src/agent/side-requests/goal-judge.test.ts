/*
 * Plays whole turns against a scripted model that is both worker and judge, and counts how often a
 * finished turn is checked and sent back to work. `judged` sends one request and returns the
 * checks, the notes and the goal left in the session, which most cases compare. The last test
 * appends messages by hand and asks `finishChecked` directly.
 */
import type { PermissionMode } from "@velmora/protocol/settings";
import { expect, test } from "vitest";
import { call, result } from "../../sessions/made-message.ts";
import { newMessage } from "../../sessions/new-message.ts";
import type { NewSession } from "../../sessions/session-repo.ts";
import type { ChatServiceDeps } from "../ports.ts";
import { scriptedServices } from "../scripted-services.ts";
import { trialChat } from "../trial-chat.ts";
import { callsTool, echoTool, says } from "../turn/scripted-turn.ts";

/** Has a turn with a tool call judged, and tells how often the model was sent back and what it was told. */
async function judged(
  verdicts: readonly string[],
  { facts = {}, ...more }: Partial<ChatServiceDeps> & { facts?: Partial<NewSession> } = {},
) {
  // A copy, since `shift` below uses the verdicts up and the caller's array has to stay whole.
  const answers = [...verdicts];
  const checks: string[] = [];
  const trial = await trialChat(
    ({ system, messages }) => {
      const text = JSON.stringify(messages);
      // The judge's request is told from the worker's by its transcript tag. Once the verdicts
      // have run out, the judge's reply is empty.
      if (text.includes("<transcript>")) {
        checks.push(JSON.stringify(system) + text);
        return says(answers.shift() ?? "");
      }
      // A request that doesn't end in a tool result calls Echo, so a turn that is sent back uses
      // the tool again before it says "All done."
      return messages.at(-1)?.role === "tool"
        ? says("All done.")
        : callsTool("Echo", { text: "x" });
    },
    { finishCheck: true, agentTools: [echoTool], ...more },
  );
  const { chat, repo, lines } = trial;
  const { id } = await repo.create({ mode: "code", title: "Test", ...facts });
  await chat.send(id, [{ type: "text", text: "Build the <request> shop" }]);
  await chat.settle(id);
  // Being sent back leaves one such line in the conversation, so their number tells how often the
  // turn went on.
  const notes = (await lines(id)).filter((line) => line.startsWith("user context:Your turn ended"));
  return { checks, notes, goal: (await repo.getRow(id))?.overrides.goal };
}

const met = '{"met": true, "reason": ""}';
const unmet = '{"met": false, "needs_person": false, "reason": "No <env> test ran."}';

test("a turn that stopped too early goes on, three times at most", async () => {
  // The first verdict is wrapped in prose and a code fence and must still be read. It sends the
  // turn back once, and the second verdict ends it: two checks, one note.
  const once = await judged([`Well:\n\`\`\`json\n${unmet}\n\`\`\``, met]);
  // The opening angle bracket of the judge's reason is swapped for ‹, so "<env>" can't read as a
  // tag inside the note.
  expect(once.notes).toEqual([expect.stringContaining("No ‹env> test ran.")]);
  expect(once.checks).toHaveLength(2);
  expect(once.checks[0]).toContain("Build the ‹request> shop");
  expect(once.checks[0]).toContain('[assistant called Echo] {\\"text\\":\\"x\\"}');
  expect(once.checks[0]).toContain('[result] {\\"text\\":\\"x\\"}');
  expect((await judged([unmet, unmet, unmet, unmet])).notes).toHaveLength(3);
});

// Zero checks means the judge was not asked; one check without a note means its verdict let the
// turn end. A `met` that is the string "false" counts as no verdict, whereas a missing reason or
// `needs_person` still sends the turn back.
test.each<[string, string[], Parameters<typeof judged>[1], { checks: number; notes: number }]>([
  ["without a verdict", ['{"met": "false"}'], {}, { checks: 1, notes: 0 }],
  [
    "when only the person can help",
    ['{"met":false,"needs_person":true}'],
    {},
    { checks: 1, notes: 0 },
  ],
  ["without a reason", ['{"met":false}', met], {}, { checks: 2, notes: 1 }],
  ["with checks turned off", [unmet], { finishCheck: false }, { checks: 0, notes: 0 }],
  ["while planning", [unmet], planning("plan"), { checks: 0, notes: 0 }],
  ["while planning in Auto mode", [met], planning("planAuto"), { checks: 1, notes: 0 }],
  [
    "over a usage limit",
    [unmet],
    {
      limits: {
        ...scriptedServices.limits,
        check: async () => ({ code: "limit_reached", message: "", retryable: false }),
      },
    },
    { checks: 0, notes: 0 },
  ],
])("a turn %s", async (_, verdicts, options, expected) => {
  const { checks, notes } = await judged(verdicts, options);
  expect({ checks: checks.length, notes: notes.length }).toEqual(expected);
});

function planning(permissionMode: PermissionMode) {
  return { facts: { permissionMode } };
}

test("a goal is worked towards until it is met, and then gone", async () => {
  const facts = { overrides: { goal: "It sells" } };
  const { checks, notes, goal } = await judged([unmet, unmet, unmet, unmet, met], { facts });
  // Four unmet verdicts and a met one give five checks and four notes, so the limit of three that
  // holds without a goal doesn't apply here.
  expect(checks).toHaveLength(5);
  expect(checks[0]).toContain("<goal>\\nIt sells\\n</goal>");
  expect(notes).toHaveLength(4);
  expect(goal).toBeUndefined();
});

test("only a turn that used tools is checked, also when its request has been summarized", async () => {
  const { parts, repo, sessionId } = await trialChat(() => [], { finishCheck: true });
  const add = (
    role: "assistant" | "tool" | "user",
    parts: Parameters<typeof newMessage>[1]["parts"],
  ) => repo.appendMessage(newMessage(sessionId, { role, parts }));
  const isChecked = async () => {
    const session = await repo.getRow(sessionId);
    return session && parts.goals.finishChecked(session);
  };
  await add("user", [{ type: "text", text: "Go" }]);
  await add("assistant", [call("1")]);
  await add("tool", [result("1", "Ran")]);
  expect(await isChecked()).toBe(true);
  await add("user", [{ type: "text", text: "Thanks" }]);
  await add("assistant", [{ type: "text", text: "Sure" }]);
  // The tool call belongs to the first request. After "Thanks" the latest turn has only text, so
  // the earlier call no longer counts.
  expect(await isChecked()).toBe(false);
});
