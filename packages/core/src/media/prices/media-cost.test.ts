/*
 * Checks how a price becomes a cost for pictures, clips and sounds, and that the price lists
 * prefer the narrower of two matching names.
 */
import { expect, test } from "vitest";
import { listAudioPrice, listImagePrice, listVideoPrice } from "./list-prices.ts";
import { audioCost, imageCost, videoCost } from "./media-cost.ts";

const square = { width: 1024, height: 1024 };

// A megapixel is a million pixels here: 1024 × 1024 is 1.048576 of them, and times 0.04 that gives
// 0.04194304. Where the price has no entry for the size or resolution and nothing general to fall
// back on, the cost is undefined.
test.each([
  [imageCost({ bySize: { "1024x1024": 0.053 }, perImage: 0.04 }, square), 0.053],
  [imageCost({ bySize: { "1K": 0.1 }, perImage: 0.04 }, { sizeClass: "1K" }), 0.1],
  [imageCost({ bySize: { "1K": 0.1 }, perImage: 0.04 }, square), 0.04],
  [imageCost({ perMegapixel: 0.04 }, square), 0.04194304],
  [imageCost({ perMegapixel: 0.04 }, {}), undefined],
  [videoCost({ bySecond: { "720p": 0.1 } }, 5, "720P"), 0.5],
  [videoCost({ bySecond: { "720p": 0.1 } }, 5, "1080p"), undefined],
  [audioCost({ perMillionChars: 15 }, { chars: 1000 }), 0.015],
  [audioCost({ perSecond: 0.00025 }, { seconds: 3 }), 0.00075],
])("%# costs %s", (cost, expected) => {
  expect(cost).toBe(expected);
});

test("a narrower name goes before a wider one", () => {
  expect(listVideoPrice("grok-imagine-video-1.5-lite")).toEqual({ perSecond: 0.02 });
  expect(listImagePrice("gpt-image-2.5")).toEqual({ input: 5, output: 30 });
  expect(listAudioPrice("tts-1-hd-x")).toEqual({ perMillionChars: 30 });
  expect(listImagePrice("own")).toBeUndefined();
});
