/*
 * Checks that thinking and answer come out the same however the text is cut, with unfinished,
 * similar and misplaced tags among the cases.
 */
import { expect, test } from "vitest";
import { ThinkingTags } from "./thinking-tags.ts";

test.each([
  ["<think>\nHm < 3\n\n</think>\n\nYes <b>", "Hm < 3", "Yes <b>"],
  ["\n<think></think>Yes", "", "Yes"],
  ["<think>Cut off </thi", "Cut off </thi", ""],
  ["<thinner> than </think>", "", "<thinner> than </think>"],
  ["No, <think>that</think>", "", "No, <think>that</think>"],
  ["<", "", "<"],
])("%j thinks %j and answers %j, in any pieces", (text, thinking, answer) => {
  // Size 1 spreads each tag over many reads, while 100 hands over any of these texts whole.
  for (const size of [1, 2, 5, 100]) {
    const tags = new ThinkingTags();
    // The s flag lets the dot match line breaks, which would otherwise be lost from the pieces.
    const pieces = text.match(new RegExp(`.{1,${size}}`, "gs")) ?? [];
    const events = [...pieces.flatMap((piece) => tags.read(piece)), ...tags.end()];
    const told = { thinking: "", text: "" };
    for (const event of events) {
      if (event.type === "text" || event.type === "thinking") told[event.type] += event.delta;
    }
    expect(told).toEqual({ thinking, text: answer });
  }
});
