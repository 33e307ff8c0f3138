/*
 * Checks how loose wishes for a clip become values that a model takes, and which notes go with
 * them. A table runs each wish against a small set of made-up models, and a separate test covers
 * an admin's defaults and a model that isn't for video. Each model is the same base with a few
 * abilities replaced.
 */
import type { ImageCapabilities, VideoCapabilities } from "@velmora/protocol/images";
import { expect, test } from "vitest";
import { HOSTED_DEFAULTS } from "../catalog/capability-table.ts";
import { fitVideo, type VideoAsk } from "./fit-video.ts";

/**
 * The order of the spreads matters: `others` may replace the sizes, but not the output, which
 * stays "video", and `video` replaces single abilities of the base.
 */
const able = (
  video: Partial<VideoCapabilities>,
  others: Partial<ImageCapabilities> = {},
): ImageCapabilities => ({
  ...HOSTED_DEFAULTS,
  sizes: { kind: "free", min: 256, max: 1920, multiple: 16, base: 720 },
  ...others,
  output: "video",
  video: {
    durations: { kind: "range", min: 1, max: 10 },
    defaultSeconds: 5,
    firstFrame: true,
    lastFrame: true,
    audio: "optional",
    ...video,
  },
});
const any = able({});
const fiveOrTen = able({ durations: { kind: "list", seconds: [5, 10] } });
const evenLengths = able({ durations: { kind: "range", min: 2, max: 12, step: 2 } });
const sizes = able({ resolutions: ["480p", "720p"] });
const rates = able({ fps: [24, 30] });
const silent = able({ audio: "none", lastFrame: false });
const oneSize = able({}, { sizes: { kind: "fixed", list: [{ width: 640, height: 360 }] } });
const noFrames = able({ firstFrame: false });

// A row without a note expects none at all. Ties differ by kind: 7.5 lies midway between the
// listed 5 and 10 and goes down to 5, while 7 lies midway between the steps 6 and 8 and goes up to
// 8.
test.each<[ImageCapabilities, VideoAsk, fit: object, notes?: string]>([
  [fiveOrTen, { seconds: 7.5 }, { seconds: 5 }, "This model makes 5, 10 seconds, so the clip is 5"],
  [evenLengths, { seconds: 7 }, { seconds: 8 }, "2 to 12 seconds in steps of 2, so the clip is 8"],
  [any, { seconds: 3.1444 }, { seconds: 3.14 }, "makes 1 to 10 seconds, so"],
  [any, { seconds: 4 }, { seconds: 4 }],
  [able({ fixedLength: true }), { seconds: 4 }, { seconds: 5 }, "chooses how long the clip is"],
  [sizes, { resolution: "720P " }, { resolution: "720p" }],
  [sizes, { resolution: "8k" }, { resolution: "720p" }, "has 480p, 720p, so the clip is 720p."],
  [rates, { fps: 27 }, { fps: 24 }, "This model makes 24, 30 frames per second, so it's 24."],
  [any, { fps: 27 }, { fps: undefined }, "frame rate is fixed"],
  [able({ defaultFps: 16 }), {}, { fps: 16 }],
  [any, { resolution: "720p" }, { width: 1280, height: 720 }],
  [any, { resolution: "720 p", aspectRatio: "9:16" }, { width: 720, height: 1280 }],
  [any, { resolution: "4k" }, { width: 1920, height: 1920 }],
  [any, { resolution: "720p", aspectRatio: "wide" }, { width: 720, height: 720 }, "so it's square"],
  [oneSize, { resolution: "4k" }, { width: 640, height: 360 }, "makes one frame size"],
  [any, {}, { audio: false, firstFrame: false, lastFrame: false }],
  [silent, { audio: true }, { audio: undefined }, "This model makes silent video."],
  [able({ audio: "always" }), { audio: false }, { audio: undefined }, "can't be turned off"],
  [any, { lastFrame: true }, { lastFrame: false }, "A last frame needs a first frame"],
  [silent, { lastFrame: true }, { lastFrame: false }, "can't end on an image"],
  [any, { firstFrame: true, lastFrame: true }, { firstFrame: true, lastFrame: true }],
  [noFrames, { firstFrame: true }, { firstFrame: false }, "can't start from an image"],
])("a wish for a clip: %#", (capabilities, ask, fit, note) => {
  // The notes are compared apart from the rest, because the fitted values are matched only on the
  // fields that a row names.
  const { notes, ...fitted } = fitVideo(capabilities, ask);
  expect(fitted).toMatchObject(fit);
  // The array has one entry, so a second note fails the row even when the first is right.
  expect(notes).toEqual(note ? [expect.stringContaining(note)] : []);
});

test("an admin's usual values go before the model's, and are no cause for notes", () => {
  const chosen = able(
    { resolutions: ["480p", "720p", "1080p"], fps: [24, 30] },
    { sizes: { kind: "aspect", ratios: ["16:9", "1:1"], classes: ["small", "large"] } },
  );
  // The default of 30 seconds is cut to 10, 50 frames go to the nearest rate, 30, and "1080P"
  // matches whatever its case. The same values in the ask would each have changed something and
  // left a note.
  expect(fitVideo(chosen, {}, { seconds: 30, fps: 50, resolution: "1080P" })).toMatchObject({
    ...{ seconds: 10, fps: 30, resolution: "1080p" },
    ...{ aspectRatio: "16:9", sizeClass: "1080p", notes: [] },
  });
  expect(() => fitVideo(HOSTED_DEFAULTS, {})).toThrow("That model makes images, not video.");
});
