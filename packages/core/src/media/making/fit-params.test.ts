/*
 * Checks how loose wishes for a picture become values that a model accepts. Tables of sizes and
 * capabilities go into `fitParams`, and the tests compare the width, height, kept settings and
 * notes that come out. Later tests cover the size of an edit, the traits guessed from a
 * checkpoint's name, and the loose matching of names. The gpt-image and Ideogram cases read the
 * real catalog, so a change to those entries can fail them. The tests share nothing but constant
 * tables, so their order doesn't matter.
 */
import type { ImageCapabilities, ImageSizes } from "@velmora/protocol/images";
import { expect, test } from "vitest";
import { HOSTED_DEFAULTS, lookUp } from "../catalog/capability-table.ts";
import { checkpointFamily, checkpointLabel } from "../catalog/checkpoint-family.ts";
import { IDEOGRAM_MODELS } from "../catalog/ideogram-models.ts";
import { OPENAI_MODELS } from "../catalog/openai-models.ts";
import { pickName } from "../local/pick-name.ts";
import { editSize } from "../requests/edit-size.ts";
import { fitParams, type ImageAsk } from "./fit-params.ts";

/**
 * Sizes with any sides from `min` to 2048 that are multiples of `multiple`; `base` is the side of
 * the model's usual square.
 */
const free = (base: number, multiple: number, min = 256): ImageSizes => ({
  kind: "free",
  min,
  max: 2048,
  multiple,
  base,
});
const sd15 = free(512, 8);
const gptImage2 = lookUp(OPENAI_MODELS, "gpt-image-2").sizes;
const gptImage1 = lookUp(OPENAI_MODELS, "gpt-image-1").sizes;

// A medium size keeps about the area of the base square: 16:9 on 512 gives 682.7x384, and the
// nearest multiples of 8 are 680x384. For 16:9, small has the base as its long side and large has
// twice that. Limits come on top: 8:1 small would be 512x64, so it grows until the short side is
// 256. 1:20 can't fit between 256 and 2048, so there the ratio gives way.
test.each<[ImageSizes, ratio: string | undefined, word: ImageAsk["size"], size: string]>([
  [sd15, undefined, undefined, "512x512"],
  [sd15, "16:9", "medium", "680x384"],
  [sd15, "16:9", "small", "512x288"],
  [sd15, "16:9", "large", "1024x576"],
  [free(1024, 8), "16 / 9", "medium", "1368x768"],
  [free(1024, 16), "16X9", "large", "2048x1152"],
  [free(1024, 8), "2:3", "medium", "840x1256"],
  [sd15, "8:1", "small", "2048x256"],
  [sd15, "1:20", "large", "256x2048"],
  [free(1024, 16, 64), "1:20", "medium", "96x2048"],
  [gptImage1, "5:4", "large", "1536x1024"],
  [gptImage2, "16:9", "small", "1136x640"],
  [gptImage2, "16:9", "medium", "1536x864"],
  [gptImage2, "5:4", "large", "2048x1536"],
])("%#: %o %s %s", (sizes, aspectRatio, size, expected) => {
  // The notes have to stay empty, so rounding to a multiple or moving to a listed size isn't
  // reported as a change.
  const { width, height, notes } = fitParams({ ...HOSTED_DEFAULTS, sizes }, { aspectRatio, size });
  expect([`${width}x${height}`, notes]).toEqual([expected, []]);
});

test("services that go by ratio get one of theirs", () => {
  const fit = (ratios: string[], classes: string[], ask: ImageAsk) => {
    const fitted = fitParams(
      { ...HOSTED_DEFAULTS, sizes: { kind: "aspect", ratios, classes } },
      ask,
    );
    return [fitted.aspectRatio, fitted.sizeClass];
  };
  // Ratios are compared as numbers, not as text: 32:18 equals 16:9, and the earlier entry wins the
  // tie. Without classes there is no size class.
  expect(fit(["32:18", "16:9"], [], { aspectRatio: "16:9" })).toEqual(["32:18", undefined]);
  const wide = { aspectRatio: "3:2" };
  // 3:2 is 1.5, which is nearer to 4:3 (1.33) than to 16x9 (1.78). No size was asked, so it counts
  // as medium and gets "1k".
  expect(fit(["1:1", "16x9", "4:3", "2:1"], ["1k", "2k"], wide)).toEqual(["4:3", "1k"]);
  const large = { size: "large" } as const;
  // A class that bears the asked word wins over "2k", whatever its capitals, and comes back in the
  // service's own spelling.
  expect(fit(["1:1"], ["Large", "2k"], large)).toEqual(["1:1", "Large"]);
});

test("what a model can't take is left out with a note", () => {
  // Each wish here is one that the defaults can't meet. The seed is 0 on purpose, since a check
  // for truthiness would miss it and its note.
  const ask: ImageAsk = {
    aspectRatio: "wide",
    count: 4,
    negativePrompt: "rain",
    seed: 0,
    transparent: true,
    tuning: { steps: 20 },
    loras: [{ name: "ink" }],
    references: 2,
    mask: true,
  };
  // The order of the notes is part of the result. The admin's 9 steps vanish too, without a note
  // of their own, as the model takes no tuning at all.
  expect(fitParams(HOSTED_DEFAULTS, ask, { steps: 9 })).toEqual({
    width: 1024,
    height: 1024,
    count: 1,
    quality: "standard",
    tuning: {},
    loras: [],
    references: 0,
    mask: false,
    notes: [
      "\"wide\" isn't an aspect ratio, so it's square.",
      "This model makes 1 at a time.",
      "This model takes no negative prompt, so it was left out.",
      "This model can't repeat a seed.",
      "This model can't make a transparent background.",
      "This model takes no sampling settings.",
      'LoRA "ink" isn\'t available here.',
      "This model can't use input images, so they were left out.",
      "This model can't change one area, so the mask was left out.",
    ],
  });
});

test("a call's sampling settings go before the admin's, and those before the model's", () => {
  const capabilities: ImageCapabilities = {
    ...HOSTED_DEFAULTS,
    tunable: true,
    edit: true,
    maxReferences: 1,
    samplers: ["Euler", "DPM++ 2M"],
    loras: ["ink"],
    defaults: { steps: 25, guidance: 7, sampler: "Euler" },
  };
  const ask = { tuning: { sampler: "LMS" }, loras: [{ name: "ink" }], references: 3 };
  // Steps come from the admin (9 over 25) and guidance from the model. The unknown "LMS" gives way
  // to the model's own "Euler", not to the admin's "DPM++ 2M", although that one is available.
  expect(fitParams(capabilities, ask, { steps: 9, sampler: "DPM++ 2M" })).toMatchObject({
    tuning: { steps: 9, guidance: 7, sampler: "Euler" },
    loras: [{ name: "ink", weight: 1 }],
    references: 1,
    notes: ['Sampler "LMS" isn\'t available here.', "This model takes 1 input image."],
  });
});

test("a mask may leave less room for other pictures", () => {
  const ideogram = lookUp(IDEOGRAM_MODELS, "ideogram-4-5");
  // The same five pictures all fit without a mask, so the limit of three below comes from the mask
  // alone.
  expect(fitParams(ideogram, { references: 5 })).toMatchObject({ references: 5, notes: [] });
  expect(fitParams(ideogram, { references: 5, mask: true })).toMatchObject({
    references: 3,
    notes: ["This model takes 3 input images beside a mask."],
  });
});

test.each([
  [1000, 700, 1024, "1000x704"],
  [3000, 2000, 1024, "1256x840"],
  [200, 300, 1024, "840x1256"],
  [768, 769, 512, "512x512"],
])("an edit of %i×%i on base %i", (width, height, base, expected) => {
  // Ten bytes are enough of a GIF to tell its size: a signature of six, then width and height as
  // little-endian 16-bit numbers, which overwrite the four zeros.
  const gif = Buffer.from("GIF89a0000");
  gif.writeUInt16LE(width, 6);
  gif.writeUInt16LE(height, 8);
  const references = [{ bytes: new Uint8Array(gif), mime: "image/gif", name: "a.gif" }];
  // The request asks for 8x8, which no case expects of free sizes, so any other result must come
  // from the picture itself.
  const edit = (sizes: ImageSizes) =>
    editSize({ references, width: 8, height: 8, capabilities: { ...HOSTED_DEFAULTS, sizes } });
  const size = edit(free(base, 8));
  // 1000x700 only has its sides rounded (700 to 704), while 3000x2000 shrinks and 200x300 grows to
  // about the area of the base square.
  expect(`${size.width}x${size.height}`).toBe(expected);
  // With the sizes of this model, the picture isn't looked at and the requested size stays.
  expect(edit(gptImage1)).toEqual({ width: 8, height: 8 });
});

test.each([
  ["flux1-dev-fp8", "flux", 1024, 20],
  ["flux-2-klein-4b", "flux2", 1024, 4],
  ["z_image_turbo", "z-image", 1024, 8],
  ["sd_xl_turbo_1.0_fp16", "sdxl-distilled", 512, 4],
  ["RealVisXL_V4.0_Lightning", "sdxl-distilled", 1024, 8],
  ["Hyper-SDXL", "sdxl-distilled", 1024, 8],
  ["dreamshaper_8_lcm", "sd15-distilled", 512, 6],
  ["v2-1_768-ema-pruned", "sd2", 768, 25],
  ["sd3.5_large_turbo", "sd3", 1024, 28],
  ["v1-5-pruned-emaonly", "sd15", 512, 25],
])("%s is of the family %s", (name, family, base, steps) => {
  // Base and steps may differ within one family: both SDXL turbo and Lightning are
  // "sdxl-distilled", yet with 512 and 4 against 1024 and 8. "turbo" in an SD 3.5 name changes
  // nothing.
  const traits = checkpointFamily(name);
  expect([traits.family, traits.sizes.base, traits.defaults.steps]).toEqual([family, base, steps]);
});

test("names of files and samplers are read loosely", () => {
  const file = "models/sdxl/juggernautXL_v9.safetensors [a1b2c3d4e5]";
  // The folder, the extension and the hash in brackets all go.
  expect(checkpointLabel(file)).toBe("juggernautXL_v9");
  // Spaces and underscores count as the same, and the result is the listed spelling. "pp" isn't
  // read as "++", so the next line finds nothing.
  expect(pickName(["euler", "DPM++_2M_SDE"], "DPM++ 2M SDE")).toBe("DPM++_2M_SDE");
  expect(pickName(["dpmpp_2m_sde"], "DPM++ 2M SDE")).toBeUndefined();
});
