/*
 * Checks what the schemas of the three media tools refuse in each tier. A row with a fourth entry
 * expects that text among the problems; a row without one must have no problems and then run. All
 * tools share a stub for `generate`, so no service is needed.
 */
import type { PromptTier } from "@velmora/protocol/models";
import { expect, test } from "vitest";
import { inputProblems } from "../../agent/turn/tool-input.ts";
import { describeTool, textOutput } from "../agent-tool.ts";
import { createGenerateAudioTool } from "./generate-audio-tool.ts";
import { createGenerateImageTool } from "./generate-image-tool.ts";
import { createGenerateVideoTool } from "./generate-video-tool.ts";

const generate = async () => textOutput("Made.");
const tools = {
  image: createGenerateImageTool(generate),
  video: createGenerateVideoTool(generate),
  sound: createGenerateAudioTool(generate),
};
/**
 * Fits the pattern of `ImageReference`; the rows with capitals or with another prefix fail by it.
 */
const id = "img_ab12cd34";
const prompt = "Waves";
const Ann = { name: "Ann", voice: "v1" };

// A bad value is looked for by its path, like `/count`, and a field that the compact schema lacks
// by its bare name. 121 seconds fail only in the full tier, as the compact schema has no range.
test.each<[keyof typeof tools, PromptTier, input: object, problem?: string]>([
  ["image", "full", { prompt, reference_images: [id], mask: id, count: 4 }],
  ["image", "full", { prompt, reference_images: ["img_AB12CD34"] }, "/reference_images/0"],
  ["image", "full", { prompt, mask: "vid_ab12cd34" }, "/mask"],
  ["image", "full", { prompt, count: 5 }, "/count"],
  ["image", "compact", { prompt, mask: id }],
  ["image", "compact", { prompt, count: 2 }, "count"],
  ["video", "full", { prompt, seconds: 121 }, "/seconds"],
  ["video", "compact", { prompt, seconds: 121 }],
  ["sound", "full", { kind: "speech" }],
  ["sound", "full", { kind: "music", seconds: 0.4 }, "/seconds"],
  ["sound", "full", { kind: "speech", speakers: [Ann] }, "/speakers"],
  ["sound", "compact", { kind: "speech", speakers: [Ann, Ann] }, "speakers"],
])("%s tool, %s: %o", async (kind, tier, input, problem) => {
  const tool = describeTool(tools[kind], { tier, mode: "chat", has: () => false });
  if (problem) {
    // A refused input isn't run, so these rows say nothing about the parse.
    expect(inputProblems(tool, input)).toContain(problem);
    return;
  }
  expect(inputProblems(tool, input)).toBeNull();
  // What the schema lets through, the tool takes.
  const call = { sessionId: "s", messageId: "m", callId: "c", emit: () => {} };
  const { signal } = new AbortController();
  expect(await tool.run(input, { ...call, signal })).toEqual(textOutput("Made."));
});
