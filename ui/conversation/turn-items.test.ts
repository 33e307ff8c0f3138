/*
 * Tests how messages become groups, how a turn becomes items, and how the context figure follows a
 * streaming reply. The messages come from the trial builders, and the checks compare kinds, ids
 * and figures instead of whole objects.
 */
import { expect, test } from "vitest";
import { groupTranscript } from "./group-transcript.ts";
import { sessionStateFromSnapshot } from "./session-state.ts";
import { liveContextUsage } from "./token-estimate.ts";
import { call, text, thinking, trialMessage, trialSnapshot } from "./trial-messages.ts";
import { turnItems } from "./turn-items.ts";

/**
 * Twelve words on one line, above the eight that thinking must exceed to be shown.
 */
const long = "First I look at what the file holds and who calls it.";
const user = trialMessage({ id: "u", role: "user", parts: [text("Go")] });
const notice = trialMessage({
  id: "n",
  role: "user",
  parts: [
    {
      type: "context",
      text: "It ended.",
      notice: { kind: "agent", taskId: "t", title: "Look", status: "done", sessionId: "s2" },
    },
  ],
});

test("a turn is one group, with the reports that arrive while it goes on", () => {
  const reply = trialMessage({ id: "a", parts: [call("c", "Read")] });
  const results = trialMessage({ id: "t", role: "tool" });
  const end = trialMessage({ id: "b", parts: [text("Done")] });
  // The same notice goes in twice. Ahead of the person's message it makes a group of its own;
  // between the tool results and the last reply it joins the turn.
  const groups = groupTranscript([notice, user, reply, results, notice, end, user]);
  expect(groups.map(({ kind }) => kind)).toEqual(["user", "user", "assistant", "user"]);
  expect(groups[2]).toMatchObject({
    messages: [{ id: "a" }, { id: "t" }, { id: "n" }, { id: "b" }],
  });
});

// A row holds a name, the parts of one message and the kinds expected. "ok" is dropped when text
// follows it but kept as the last part. In the third row the text closes the first thinking, which
// stays alone, while the second joins two calls as three steps.
test.each([
  ["thinking too short to say anything", [thinking("ok"), text("Hi")], ["text"]],
  ["short thinking that may still grow", [text("Hi"), thinking("ok")], ["text", "thinking"]],
  [
    "steps that follow each other",
    [thinking(long), text("Hi"), thinking(long), call("a", "Read"), call("b", "Edit"), text("Bye")],
    ["thinking", "text", "activity of 3", "text"],
  ],
  ["a picture", [thinking(long), call("a", "GenerateImage")], ["thinking", "image"]],
])("%s", (_name, parts, expected) => {
  const items = turnItems([trialMessage({ id: "a", parts })]);
  const names = items.map((item) =>
    item.kind === "activity" ? `activity of ${item.steps.length}` : item.kind,
  );
  expect(names).toEqual(expected);
});

test("the context grows with a reply that streams, by what earlier replies took for a token", () => {
  const usage = { input: 0, output: 60 };
  const replies = ["a", "b"].map((id) =>
    trialMessage({ id, usage, parts: [text("x".repeat(300))] }),
  );
  const streaming = trialMessage({ id: "c", stopReason: null, parts: [text("y".repeat(51))] });
  const state = sessionStateFromSnapshot(
    trialSnapshot({
      messages: [...replies, streaming],
      streamingMessageId: "c",
      context: {
        used: 1000,
        limit: 8000,
        threshold: 7000,
        categories: { systemPrompt: 0, systemTools: 0, mcpTools: 0, skills: 0, messages: 1000 },
        charsPerToken: 3,
      },
    }),
    [],
  );
  // The earlier replies took 600 characters for 120 tokens, so 5 a token, and that beats the 3 in
  // the context. The streaming 51 characters make 10.2, rounded up to 11.
  expect(liveContextUsage(state)).toMatchObject({ used: 1011, categories: { messages: 1011 } });
});
