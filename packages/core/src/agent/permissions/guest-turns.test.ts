/*
 * Runs scripted turns of a host and two guests in one shared session and checks whose rights apply
 * to each. The cases cover narrowed modes and approvals, what the reviewer reads, lent connectors,
 * and people who leave during a turn. They share the three participants and the shared helper,
 * while the last one tests guestMode alone as a table.
 */
import { messageText } from "@velmora/protocol/messages";
import type { PermissionMode } from "@velmora/protocol/settings";
import { expect, test } from "vitest";
import { textOutput } from "../../tools/agent-tool.ts";
import { madeParticipant, scriptedCoop } from "../people/scripted-people.ts";
import { words } from "../scripted-chat.ts";
import { guestMode } from "./call-judge.ts";
import { ALLOW, type TrialAccessOptions, trialAccess } from "./trial-access.ts";

const ada = madeParticipant({ id: "account:ada", role: "host", name: "Ada" });
const ben = madeParticipant({ id: "account:ben", name: "Ben" });
const eve = madeParticipant({ id: "peer:abcdefgh12345678", name: "Eve" });

async function shared(options: TrialAccessOptions) {
  const coop = scriptedCoop([ada, ben, eve], { guestActions: "ask" });
  const trial = await trialAccess({ coop, ...options });
  // The session's id exists only after trialAccess has made it, so the root is filled in
  // afterwards.
  coop.rootId = trial.id;
  return { ...trial, coop };
}

test("a guest's turn has narrower rights, and the host approves for this session alone", async () => {
  const { run, saved, chat, id } = await shared({
    context: { mode: "bypassPermissions", rules: { allow: ["Bash(date *)"], ask: [], deny: [] } },
  });
  const made = [
    ["Write", { file_path: "a.txt", content: "x" }],
    ["Bash", { command: "date" }],
    ["Bash", { command: "date -u" }],
    ["Read", { file_path: "/etc/hostname" }],
  ] as const;
  // Four calls raise two cards. The guest works in acceptEdits, so Write passes, but the host's
  // allow rule is dropped, so `date` asks. Its remembered approval then covers `date -u`, and the
  // path outside the workspace asks again.
  const guests = await run(made, [{ ...ALLOW, remember: "always" }], ben);
  expect(guests.cards).toMatchObject([
    { input: { command: "date" }, approver: ada.id },
    { reason: expect.stringContaining("the host approves that"), approver: ada.id },
  ]);
  expect(saved).toEqual([]);
  expect((await run(made, [], ada)).cards).toEqual([]);

  const again = [["Bash", { command: "date" }]] as const;
  expect((await run(again, [], ben)).cards).toEqual([]);
  // Forgetting the participant also drops the approvals kept for them, so the same command asks
  // once more.
  await chat.forgetParticipant(id, ben.id);
  expect((await run(again, [], ben)).cards).toHaveLength(1);
});

test("what guests wrote allows nothing in the host's turns", async () => {
  const people: number[] = [];
  const { run } = await shared({
    context: { mode: "auto" },
    review: ({ messages }) => {
      const text = messageText(messages.flatMap(({ parts }) => parts));
      // Splitting gives one piece more than there are tags: one message makes two pieces, and 2 -
      // 1 = 1.
      people.push(text.split("<message").length - 1);
      return "ALLOW";
    },
  });
  await run([], [], ben);
  await run([["Bash", { command: "true" }]], [], ada);
  // Both people have written by now, yet the reviewer is asked once and sees a single message.
  expect(people).toEqual([1]);
});

test("a lent connector serves its owner's turns, and its owner approves each call", async () => {
  const name = "coop_abcdefgh__search";
  const search = {
    ...{ name, description: "Searches.", inputSchema: { type: "object" }, readOnly: true },
    run: async () => textOutput("Found"),
  };
  const { run } = await shared({
    context: { mode: "bypassPermissions" },
    services: { lentTools: async () => [search], mcpTools: async () => [search] },
  });
  // Two identical calls get one answer, which shows that an approval isn't remembered, even in
  // bypassPermissions: the second call is declined.
  const { cards, results } = await run(
    [
      [name, {}],
      [name, {}],
    ],
    [ALLOW],
    eve,
  );
  expect(cards[0]).toMatchObject({
    approver: eve.id,
    reason: "Eve’s own connector: they approve each call.",
    suggestedRule: "",
  });
  expect(results).toEqual([
    "Found",
    "They declined this connector call. Do not retry it unchanged.",
  ]);
  const hosts = await run([[name, {}]], [], ada);
  expect(hosts.results).toEqual(["Only its owner’s turns can use a guest’s connector."]);
});

test("what goes on for somebody who leaves ends with them", async () => {
  const { chat, id, run, heard, repo } = await shared({});
  // Passing null leaves the card open, so the turn is still waiting when Ben is forgotten.
  const running = run([["Bash", { command: "echo 1" }]], null, ben);
  await heard("pending");
  await chat.queue(id, words("And then?"), ben);
  await chat.queue(id, words("I wait"), ada);
  await chat.forgetParticipant(id, ben.id);
  expect((await chat.snapshot(id)).outbox.map(({ author }) => author)).toEqual([ada.id]);
  expect((await running).results).toEqual([
    "The person declined and said: The response was stopped.",
  ]);
  // Ada's message outlives Ben's turn and is then sent, which empties the outbox and brings the
  // last reply.
  expect((await chat.snapshot(id)).outbox).toEqual([]);
  expect((await repo.branch(id)).messages.at(-1)?.parts).toEqual(words("Done"));
});

test("nobody does the work of a guest who asks for it and leaves at once", async () => {
  const { chat, id, run, coop, repo } = await shared({ context: { mode: "bypassPermissions" } });
  const call = [["Bash", { command: "echo mine" }]] as const;
  // Not awaited, so that Ben leaves while his request is still starting.
  const asked = run(call, [], ben);
  coop.people.splice(coop.people.indexOf(ben), 1);
  await chat.forgetParticipant(id, ben.id);
  expect((await asked).results).toEqual([]);
  expect((await repo.getRow(id))?.finishedUnseenAt).toBeNull();
  // Ada's run scripts no call of its own, so this result comes from the call that Ben's run left
  // unused.
  expect((await run([], [], ada)).results).toEqual([expect.stringContaining("mine")]);
});

// Plan modes stay whatever guests may do. Otherwise "auto" wins, and "ask" caps the mode at
// acceptEdits: auto ranks above it and is lowered, default ranks below it and stays. A missing
// setting counts as "ask".
test.each<[PermissionMode, "auto" | "ask" | undefined, PermissionMode]>([
  ["plan", "auto", "plan"],
  ["planAuto", "ask", "planAuto"],
  ["default", "auto", "auto"],
  ["default", "ask", "default"],
  ["auto", "ask", "acceptEdits"],
  ["bypassPermissions", undefined, "acceptEdits"],
])(
  "where the host works in %s and guests' actions are %s, guests work in %s",
  (mode, actions, own) => {
    expect(guestMode(mode, actions)).toBe(own);
  },
);
