import { expect, test } from "vitest";
import { LearnedWindows, namedSizes } from "./learned-windows.ts";

test.each([
  [
    "This model's maximum context length is 8192 tokens. However, you requested 8300 tokens (108 in the messages, 8192 in the completion).",
    { window: 8192, input: 108 },
  ],
  [
    "'max_tokens' is too large: 8190. This model's maximum context length is 8,192 tokens and your request has 11 input tokens (8190 > 8192 - 11).",
    { window: 8192, input: 11 },
  ],
  [
    "`inputs` tokens + `max_new_tokens` must be <= 4096. Given: 11 `inputs` tokens and 4090 `max_new_tokens`",
    { window: 4096, input: 11 },
  ],
  [
    "input length and `max_tokens` exceed context limit: 188240 + 21333 > 200000",
    { window: 200_000, input: 188_240 },
  ],
  ["prompt is too long: 210000 tokens > 200000 maximum", { window: 200_000, input: 210_000 }],
  [
    "request (5000 tokens) exceeds the available context size (4096 tokens), try increasing it",
    { window: 4096, input: 5000 },
  ],
  [
    "Your request exceeded model token limit: 262144 (requested: 300000)",
    { window: 262_144, input: 300_000 },
  ],
  ["The model is loaded with context length of only 4096 tokens", { window: 4096 }],
  ["Your input exceeds the context window of this model.", {}],
  ["The context window is full (400)", {}],
])("%s", (refusal, sizes) => {
  expect(namedSizes(refusal)).toEqual({ window: undefined, input: undefined, ...sizes });
});

test("a refusal leaves later replies less room, and with its numbers exactly what there is", () => {
  const windows = new LearnedWindows();
  const model = { ref: "p/m", contextLength: 12_000 };
  const room = () => windows.replyRoom(model, { limit: windows.lengthOf(model), used: 3000 });
  expect(room()).toBe(8700);
  // The longer the window, the less it matters.
  const large = { ref: "p/large", contextLength: 200_000 };
  expect(windows.replyRoom(large, { limit: 200_000, used: 180_000 })).toBe(19_000);
  windows.overflowed(model, "Too long", 3000);
  expect(room()).toBe(8100);
  windows.overflowed(model, "maximum context length is 8000 tokens (4500 in the messages", 3000);
  expect(room()).toBeLessThanOrEqual(3500);
  expect(room()).toBeGreaterThan(3300);
});
