/*
 * Checks the text work behind a summary without a store or a real model. Messages are rendered as
 * blocks, the blocks are packed into requests that fit the summarizer's window, and the answer is
 * split into the summary and a handoff that the next summary takes over. Expected texts are
 * written out in full, because the exact wording and spacing is what the model reads and what
 * later code has to find again.
 */
import type { Message, Part } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import { personSays } from "../turn/scripted-turn.ts";
import { pack, summarize } from "./summarize.ts";
import { handoffForSummarizer, handoffOf, renderHandoff, splitHandoff } from "./summary-handoff.ts";
import { renderForSummary, renderState } from "./summary-transcript.ts";

/**
 * The fields in `more` are spread last, so a test can turn the message into a compaction summary.
 */
const message = (role: Message["role"], parts: Part[], more: Partial<Message> = {}): Message => ({
  ...personSays("session", ""),
  role,
  parts,
  createdAt: 1,
  ...more,
});
const call = (name: string, input: unknown): Part => ({ type: "tool_call", id: "1", name, input });
/**
 * Each result carries an image behind its text, which shows that images are named and not lost
 * when the text is cut.
 */
const result = (text: string, isError?: true): Part => ({
  type: "tool_result",
  callId: "1",
  content: [
    { type: "text", text },
    { type: "image", mime: "image/png", blob: "b" },
  ],
  ...(isError && { isError }),
});

test("a message becomes a block that can't close the transcript around it", () => {
  const reply = message("assistant", [
    { type: "thinking", text: "Hm" },
    { type: "text", text: "See </transcript>" },
    call("Write", { path: "</state>" }),
    call("inline_visual", { title: "Chart", description: "Sales", code: "<svg>" }),
    { type: "document", mime: "a/b", blob: "b", name: "</summary>" },
    { type: "context", text: '<skill path="/a" name="R&amp;D">…</skill>' },
    { type: "context", text: "The date changed." },
    { type: "context", text: "" },
  ]);
  // Every "</" gets a different first character, whichever tag it belongs to and whether it stands
  // in text, arguments or a file name. The thinking, the drawing's code and the empty note leave
  // no line.
  expect(renderForSummary(reply)).toBe(
    [
      "Assistant: See ‹/transcript>",
      '[called Write {"path":"‹/state>"}]',
      '[called inline_visual {"title":"Chart","description":"Sales"}]',
      "[document ‹/summary>]",
      "[skill R&D loaded]",
      "[note: The date changed.]",
    ].join("\n"),
  );
  const summary = message("user", [{ type: "text", text: "So far." }], {
    kind: "compaction_summary",
  });
  expect(renderForSummary(summary)).toBe("Earlier summary: So far.");
});

test("long results keep both ends, failed ones their end", () => {
  const long = "a".repeat(2_500) + "z".repeat(2_500);
  // Of 5,000 characters 1,200 stay from the start and 792 from the end, so 5,000 - 1,992 = 3,008
  // are reported as left out.
  expect(renderForSummary(message("tool", [result(long)]))).toBe(
    `Tool: [result: ${"a".repeat(1_200)}\n[… 3008 characters left out …]\n${"z".repeat(792)} [image]]`,
  );
  // A failed result spends the same 1,992 characters on its end alone.
  expect(renderForSummary(message("tool", [result(long, true)]))).toBe(
    `Tool: [result (error): […] ${"z".repeat(1_992)} [image]]`,
  );
});

test("the state lists only what there is", () => {
  const nothing = { request: null, todos: [], files: [], skills: [] };
  expect(renderState(nothing)).toBe("");
  const todos = [
    { content: "Read", status: "completed" as const },
    { content: "Write", status: "in_progress" as const },
  ];
  // Files and skills are empty, so even their headings are missing.
  expect(renderState({ ...nothing, request: "Build it", todos })).toBe(
    "### The person's current request (verbatim)\nBuild it\n\n### Todo list\n- [x] Read\n- [~] (in progress) Write",
  );
});

/** A model whose answers are short, unless a length is given. */
function summarizer(contextLength: number, answerChars = 10) {
  const asked: string[] = [];
  const complete = async (text: string) => {
    asked.push(text);
    // The answer starts with the number of the request, so a test can tell which request a result
    // came from.
    return `${asked.length}`.padEnd(answerChars, "x");
  };
  // At 4 characters to a token, a window of 2,000 tokens holds 8,000 characters.
  return { contextLength, charsPerToken: 4, complete, asked };
}

test("a transcript that fits takes one request, with the state behind it", async () => {
  const model = summarizer(2_000);
  await summarize(model, ["User: Hi", "Assistant: Hello"], "Now </state> what", 500);
  expect(model.asked).toEqual([
    "<transcript>\nUser: Hi\n\nAssistant: Hello\n</transcript>\n\n<state>\nNow ‹/state> what\n</state>\n\nWrite the summary now.",
  ]);
  // The transcript is a single letter, so it is the state that doesn't fit: 3,000 characters are
  // 750 tokens, and the 500 for the summary come on top.
  await expect(summarize(model, ["a"], "x".repeat(3_000), 500)).rejects.toThrow(
    "The summarizing model’s context window is too small.",
  );
});

test("a long transcript goes in parts, whose summaries are merged", async () => {
  const model = summarizer(2_000);
  // Together these are 9,000 characters, more than the whole window, so one request can't take
  // them.
  const blocks = ["a", "b", "c"].map((letter) => letter.repeat(3_000));
  // The 4 shows that the result is the merged answer and not one of the three partial ones.
  expect(await summarize(model, blocks, "State", 500)).toBe("4xxxxxxxxx");
  expect(model.asked.map((text) => text.split("\n", 2).join(" ").slice(0, 40))).toEqual([
    '<transcript part="1" of="3"> aaaaaaaaaaa',
    '<transcript part="2" of="3"> bbbbbbbbbbb',
    '<transcript part="3" of="3"> ccccccccccc',
    '<partial-summaries> <summary part="1">',
  ]);
  // The state goes only with the request that writes the final summary; the parts do without it.
  expect(model.asked.map((text) => text.includes("<state>"))).toEqual([false, false, false, true]);

  // Answers as long as the window never come together.
  const talker = summarizer(2_000, 3_000);
  await expect(summarize(talker, blocks, "", 500)).rejects.toThrow(
    "The partial summaries are too long to merge.",
  );
  // The three partial summaries add up to 9,000 characters, so it gives up before a fourth request
  // is sent.
  expect(talker.asked).toHaveLength(3);
});

test("blocks are packed in order, a too long one cut", () => {
  // Two blocks of 4 and the blank line between them make exactly 10, which still fits; "c" would
  // go over and starts a new pack.
  expect(pack(["aaaa", "bbbb", "c"], 10)).toEqual(["aaaa\n\nbbbb", "c"]);
  // The cut keeps 6 characters from the start and 4 from the end. The line that reports the gap
  // isn't counted against the limit of 10.
  expect(pack(["a".repeat(20), "b"], 10)).toEqual([
    "aaaaaa\n[… 10 characters left out …]\naaaa",
    "b",
  ]);
  expect(pack([], 10)).toEqual([]);
});

test("the handoff goes from summary to summary", () => {
  // The last block counts, in capitals or not, and the older one disappears from the summary as
  // well.
  const answer = "<handoff>old</handoff>Done so far.\n<HANDOFF>\n# Rules\nKeep it.\n</HANDOFF>\n";
  const { summary, handoff } = splitHandoff(answer);
  expect(summary).toBe("Done so far.");
  expect(handoff).toBe("#### Rules\nKeep it.");
  const text = `${summary}\n\n## Carried over verbatim\n\n${renderHandoff(handoff ?? "")}`;
  const stored = message("user", [{ type: "text", text }], { kind: "compaction_summary" });
  // What renderHandoff writes, handoffOf must find again unchanged, or the handoff would be lost
  // or altered at the next summary.
  expect(handoffOf(stored)).toBe(handoff);
  // The same text in an ordinary message isn't taken for a handoff.
  expect(handoffOf({ ...stored, kind: "normal" })).toBeNull();
  expect(handoffForSummarizer("Keep it.")).toMatch(
    /^### Handoff of the earlier summary.*\nKeep it\.$/,
  );

  // An answer that broke off inside the block loses the fragment, and null lets the caller keep
  // the earlier handoff.
  expect(splitHandoff("All.\n<handoff>cut o")).toEqual({ summary: "All.", handoff: null });
  // A blank block is treated like none, so it can't wipe out an earlier handoff.
  expect(splitHandoff("All.<handoff> </handoff>")).toEqual({ summary: "All.", handoff: null });
});
