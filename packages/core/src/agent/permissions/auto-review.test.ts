/*
 * Runs shell commands through the permission checks in auto mode, with a scripted function in
 * place of the reviewer's model. The replies are used up in order, one for each review, so a call
 * that skips the reviewer leaves its reply to the next call. The tests then compare what the model
 * got back with the cards that the person saw. The last one puts a scripted decision model in
 * front of the reviewer.
 */
import type { DecisionAutoMode } from "@velmora/protocol/decisions";
import type { TemporaryMode } from "@velmora/protocol/domain";
import { messageText } from "@velmora/protocol/messages";
import { SettingsSchema } from "@velmora/protocol/settings";
import { expect, test } from "vitest";
import { scriptedToolServices } from "../scripted-tool-services.ts";
import type { ReviewComparison, ToolServices } from "../tool-services.ts";
import { ALLOW, trialAccess } from "./trial-access.ts";

const context = { mode: "auto" } as const;
const command = (text: string) => ["Bash", { command: text }] as const;

test("the reviewer allows, blocks, asks the person or names another way", async () => {
  // Six replies serve seven commands. The first four take one each, and both ASK cards are
  // approved. `true 5` is redirected; asked again with other spacing, it goes straight to a card
  // and uses no reply. So `true 6` gets "Hm.", which is no verdict, and its card is the fourth
  // while only three approvals are scripted: it ends declined.
  const replies = ["ALLOW", "BLOCK [Secrets]: It prints a key.", "ASK: publish it?", "ASK"];
  replies.push("REDIRECT: run the tests", "Hm.");
  const { run } = await trialAccess({ context, review: () => replies.shift() ?? "ALLOW" });
  const { results, cards } = await run(
    [...["true 1", "true 2", "true 3", "true 4", "true 5", "true   5 ", "true 6"].map(command)],
    [ALLOW, ALLOW, ALLOW],
  );
  const ran = expect.stringContaining("Exit code 0.");
  expect(results).toEqual([
    ran,
    expect.stringMatching(/^Auto mode blocked this action: \[Secrets\]: It prints a key\. Don't/),
    ran,
    ran,
    expect.stringMatching(/^Auto mode suggests a less intrusive way: run the tests\. Reach/),
    ran,
    expect.stringContaining("The person declined this action."),
  ]);
  expect(cards.map(({ reason }) => reason)).toEqual([
    "Auto mode wants your OK: publish it? Bash needs your approval.",
    "Auto mode wants your OK. Bash needs your approval.",
    "Auto mode suggested another way: run the tests. The assistant asks to do it this way instead. Bash needs your approval.",
    "Auto mode couldn't read its reviewer's answer. Bash needs your approval.",
  ]);
});

test("the reviewer reads what was done before the call, without the call itself", async () => {
  const earlier: (string | undefined)[] = [];
  const { run } = await trialAccess({
    context,
    review: ({ messages }) => {
      const text = messageText(messages.flatMap(({ parts }) => parts));
      // The `s` flag lets the dot match line breaks, so a list of several earlier actions would be
      // caught whole.
      earlier.push(/<earlier_actions>\n(.*)\n<\/earlier_actions>/s.exec(text)?.[1]);
      return "ALLOW";
    },
  });
  await run([command("true 1"), command("true 2")]);
  expect(earlier).toEqual(["(none)", '- Bash {"command":"true 1"}']);
});

test("after three blocks in a row the person decides, and an approval lets the reviewer try again", async () => {
  // Calls 0 to 4 use the first five replies: the ALLOW sets the row back to 0, and the three
  // blocks after it bring it to 3. Call 5 therefore goes to the person, whose approval clears the
  // count. Call 6 is reviewed again and takes the last BLOCK, and call 7 falls back to ALLOW.
  const replies = ["BLOCK", "ALLOW", "BLOCK", "BLOCK", "BLOCK", "BLOCK"];
  let reviews = 0;
  const { run } = await trialAccess({
    context,
    review: () => {
      reviews++;
      return replies.shift() ?? "ALLOW";
    },
  });
  const calls = Array.from({ length: 8 }, (_, index) => command(`true ${index}`));
  const { cards } = await run(calls, [ALLOW]);
  expect(cards.map(({ reason }) => reason)).toEqual([
    "Auto mode paused after 3 blocked actions in a row. Bash needs your approval.",
  ]);
  // Eight calls less the one that the person decided without a review.
  expect(reviews).toBe(7);
});

test("a review that fails leaves the decision to the person", async () => {
  const { run } = await trialAccess({
    context,
    review: () => {
      throw new Error("The server is away.");
    },
  });
  const { cards } = await run([command("true")]);
  expect(cards[0]?.reason).toBe(
    "Auto mode couldn't check this action (The server is away.). Bash needs your approval.",
  );
});

const blocked = {
  ...{ wouldAllow: true, reviewerAllowed: false, reviewerVerdict: "BLOCK: Too risky." },
  ...{ tool: "Bash", summary: "Bash: true", ms: 5 },
};

// The columns are the mode, the probability of harm, what must be seen and the kind of temporary
// session. A harm of 0.1 is low enough to approve, 0.3 isn't. In compare mode the reviewer's block
// holds although the decision model would allow, and a private session keeps no comparison.
test.each<[DecisionAutoMode, number, object, TemporaryMode?]>([
  ["approve", 0.1, { runs: true, approvals: [5], comparisons: [] }],
  [
    "approve",
    0.3,
    { runs: false, approvals: [], comparisons: [{ ...blocked, wouldAllow: false }] },
  ],
  ["compare", 0.1, { runs: false, approvals: [], comparisons: [blocked] }],
  ["compare", 0.1, { runs: false, approvals: [], comparisons: [] }, "private"],
  ["off", 0.1, { runs: false, approvals: [], comparisons: [] }],
])("in %s mode, a decision model sees a harm of %d", async (autoMode, harm, seen, temporary) => {
  const approvals: number[] = [];
  const comparisons: ReviewComparison[] = [];
  // The same in all cases, so that the harm alone decides whether the model would allow the
  // command.
  const probabilities = [{ value: "run", probability: 0.95 }];
  const service: ToolServices["decisions"]["service"] = {
    ...scriptedToolServices.decisions.service,
    ready: () => true,
    ask: async () => ({
      answers: [
        { type: "choice", name: "run", choice: "run", confidence: null, probabilities },
        { type: "yesno", name: "harm", probability: harm },
      ],
      ms: 5,
    }),
    approvedOne: (ms) => approvals.push(ms),
    compared: (comparison) => comparisons.push(comparison),
  };
  const uses = () => ({ ...SettingsSchema.parse({}).decisions, autoMode });
  const { run } = await trialAccess({
    context,
    services: { decisions: { service, uses } },
    session: { temporary },
    // The reviewer blocks whatever it gets, so a command that runs can only have been approved by
    // the decision model.
    review: () => "BLOCK: Too risky.",
  });
  const { results } = await run([command("true")]);
  const runs = results[0]?.includes("Exit code 0.");
  expect({ runs, approvals, comparisons }).toEqual(seen);
});
