/*
 * Checks the texts and shapes that media in a conversation get from plain data: failures, progress
 * lines, times, file names and the room kept for pictures. Nothing is rendered or fetched. The
 * expected sentences are written out in full, so a changed word in the interface shows up here.
 */
import type { AudioKind, ImageProgress } from "@velmora/protocol/images";
import type { ToolCallPart } from "@velmora/protocol/messages";
import { callFailed, refusalIsFinal } from "@velmora/protocol/tool-texts";
import { expect, test } from "vitest";
import { imageGridShape } from "./image/image-grid-layout.ts";
import { expectedImageCount } from "./image/image-results.ts";
import { classifyMediaFailure, type Medium } from "./media-failure.ts";
import { mediaFileName } from "./media-file-name.ts";
import { imageProgressText, soundProgressText, videoProgressText } from "./media-progress.ts";
import { shapeOfRatio } from "./media-shape.ts";
import { etaText, formatGenerationTime } from "./media-times.ts";

/**
 * Uses the protocol's own helpers, so the refusal rows follow a change in that wording, while the
 * rows with their result written out don't.
 */
const refusedBy = (tool: string, asked: "prompt" | "request") =>
  callFailed(tool, `Studio refused this.${refusalIsFinal(asked)}`);

// The two limit rows end as failed, not setup, because no setup pattern fits them, even where an
// admin can change the limit. The row with nothing after the prefix gets the fallback sentence.
test.each<[Medium, result: string, kind: string, text: string]>([
  ["image", refusedBy("GenerateImage", "prompt"), "refused", "Studio refused this."],
  ["audio", refusedBy("GenerateAudio", "request"), "refused", "Studio refused this."],
  [
    "image",
    "GenerateImage failed: This account has reached its limit of 10 images a day. Tell the person; an admin can change it.",
    "failed",
    "This account has reached its limit of 10 images a day. An admin can change it.",
  ],
  [
    "image",
    "GenerateImage failed: That's the limit of 1 image in one turn. Stop here and tell the person; they can ask for more in their next message.",
    "failed",
    "That's the limit of 1 image in one turn.",
  ],
  ["image", "GenerateImage failed: Painter is turned off.", "setup", "Painter is turned off."],
  ["image", "GenerateImage failed: ", "failed", "The image could not be made."],
  ["image", "Cancelled before the tool ran.", "stopped", "Stopped before it finished."],
  ["video", "GenerateVideo failed: Stopped.", "stopped", "Stopped before it finished."],
  [
    "video",
    "GenerateVideo failed: No video model is available. An admin adds one in Settings › Media.",
    "setup",
    "No video model is available. An admin adds one in Settings › Media.",
  ],
  [
    "audio",
    "GenerateAudio failed: No model here makes music; the sound models here make speech. Tell the person.",
    "setup",
    "No model here makes music; the sound models here make speech.",
  ],
])("%s: “%s” is %s", (medium, result, kind, text) => {
  expect(classifyMediaFailure(result, medium)).toEqual({ kind, text });
});

test("progress is told in the words of what is made", () => {
  const making = (more: Partial<ImageProgress>): ImageProgress => ({
    phase: "generating",
    ...more,
  });
  const image = (progress?: ImageProgress, count = 1) => imageProgressText(progress, count, false);
  // Step 12 is held at 10, and 95,000 ms is 1.58 minutes, which rounds to 2. A fraction of 0.42 is
  // shown as a percentage only because that job has no steps.
  expect([
    image(making({ step: 12, steps: 10, etaMs: 95_000 })),
    image(making({ fraction: 0.42 })),
    image(making({})),
    image({ phase: "finishing" }, 3),
    image({ phase: "queued", ahead: 2 }),
    image({ phase: "queued", ahead: 0 }),
    imageProgressText(undefined, 1, true),
  ]).toEqual([
    "Step 10 of 10 · about 2 min",
    "42%",
    "Making the image",
    "Saving 3 images",
    "2 ahead of you",
    "Waiting for the image server",
    "Waiting for your answer",
  ]);
  const sound = (kind: AudioKind) => soundProgressText(making({}), kind, 30, false);
  // The 8 seconds that the job reports win over the 6 that were asked for. The 30 seconds reach
  // the text for music alone.
  expect([
    videoProgressText(making({ seconds: 8 }), 6, false),
    sound("music"),
    sound("speech"),
  ]).toEqual(["Making a 8 s video", "Making 30 s of music", "Making the speech"]);
});

test("times are as exact as they are useful", () => {
  // 12 s goes to the nearest multiple of 5, which is 10; 400 ms would round to 0 and is raised to
  // 1.
  expect([95_000, 12_000, 400].map(etaText)).toEqual(["about 2 min", "about 10 s", "about 1 s"]);
  // 59,600 ms is rounded to 60 s before the minutes are split off, so it reads 1 min and not 60 s.
  expect([4230, 59_600, 75_000].map(formatGenerationTime)).toEqual([
    "4.2 s",
    "1 min",
    "1 min 15 s",
  ]);
});

test("a file is named after its prompt", () => {
  const name = (prompt: string) => mediaFileName({ prompt, blob: "3fa9c2e1" }, "image", "png");
  // The comma and the space after it form one run and give one hyphen; the hyphen from the
  // exclamation mark is cut from the end.
  expect(name("A Cat, on the Moon!")).toBe("a-cat-on-the-moon-3fa9c2.png");
  // No letter or digit is left here, so the fallback takes the place of the words.
  expect(name("!?")).toBe("image-3fa9c2.png");
});

test("the place for pictures is kept from what the call asks for", () => {
  const call = (input: object): ToolCallPart => ({
    ...{ type: "tool_call", id: "c", name: "GenerateImage" },
    input,
  });
  // Too many come down to 4, none comes up to 1, a number in a string isn't read as one, and 2.9
  // loses its fraction.
  const counts = [7, 0, "2", 2.9].map((count) => expectedImageCount(call({ count }), undefined));
  expect(counts).toEqual([4, 1, 1, 2]);
  // A ratio with a zero side gives no shape, just like a word, so nothing is ever divided by that
  // zero.
  const ratios = ["16:9", "16 x 9", "3/2", "wide", "0:1"].map(shapeOfRatio);
  expect(ratios.map((shape) => shape && shape.width / shape.height)).toEqual([
    ...[16 / 9, 16 / 9, 1.5],
    ...[undefined, undefined],
  ]);
  const shapes = (count: number, width: number) =>
    imageGridShape(Array.from({ length: count }, () => ({ width, height: 1 })));
  // The height is 1, so the width is the ratio. Both the count and the ratio decide: four squares
  // make a grid, three put the hero at the side.
  expect([shapes(4, 0.75), shapes(4, 1), shapes(3, 1.5), shapes(3, 1)]).toEqual([
    ...["strip", "grid", "hero-top", "hero-side"],
  ]);
});
