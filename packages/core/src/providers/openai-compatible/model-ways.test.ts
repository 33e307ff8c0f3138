import { expect, test } from "vitest";
import { type ModelWays, waysAfter } from "./model-ways.ts";

/** As the servers of many makers say it. */
test.each<[message: string, after: ModelWays | undefined, before?: ModelWays]>([
  ["Missing `reasoning_content` field in the assistant message", { returnsReasoning: true }],
  [
    "property 'reasoning_content' is unsupported",
    { returnsReasoning: false },
    { returnsReasoning: true },
  ],
  ["messages.2: property 'reasoning_details' is unsupported", { withoutExtras: true }],
  ["Function call is missing a thought_signature in functionCall parts.", { signsCalls: true }],
  [
    "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead.",
    { outputField: "max_completion_tokens" },
  ],
  ["Unknown field max_tokens", { outputField: null }],
  [
    "max_tokens is too large: 32000. This model supports at most 16384 completion tokens, invalid",
    { mostOutput: 16_384 },
  ],
  ["Invalid max_tokens value, the valid range of max_tokens is [1, 8192]", { mostOutput: 8192 }],
  ["body.stream_options: Extra inputs are not permitted", { without: ["stream_options"] }],
  [
    "invalid temperature: only 1 is allowed for this model",
    { without: ["stream_options", "temperature"] },
    { without: ["stream_options"] },
  ],
  ["Unrecognized request argument supplied: reasoning_effort", { without: ["reasoning_effort"] }],
  ["No endpoints found that support tool use.", { promptedTools: true }],
  ["registry.ollama.ai/library/x does not support tools", { promptedTools: true }],
  ["The temperature of the GPU is high", undefined],
  ["Invalid request", undefined],
])("%s", (message, after, before = {}) => {
  expect(waysAfter(before, { code: "provider_error", message })).toEqual(after);
});

test("a full window changes nothing but the length of what is sent", () => {
  const message = "'max_tokens' is too large, it must be less than the maximum context length";
  expect(waysAfter({}, { code: "context_overflow", message })).toBeUndefined();
});
