/*
 * Pins down the table of media service presets and the lookup by id. The counts and uniqueness
 * checks cover the table as a whole, while the later tests tie its rows to the provider types in
 * `images.ts`. Row order matters too, since the first row of a type stands for providers that name
 * no preset.
 */
import { expect, test } from "vitest";
import { IMAGE_PROVIDER_PRESETS, imagePreset } from "./image-presets.ts";
import { ImageProviderType, PersonalImageProviderType } from "./images.ts";

/**
 * A value that no row has is missing from the result instead of being 0.
 */
const countBy = (field: "group" | "key") =>
  Object.fromEntries(
    Map.groupBy(IMAGE_PROVIDER_PRESETS, (preset) => preset[field])
      .entries()
      .map(([value, presets]) => [value, presets.length]),
  );
const distinct = (values: readonly string[]) => new Set(values).size;

test("the table holds every service once", () => {
  // Both splits add up to the 60 rows checked below: 19 + 27 + 12 + 2 and 14 + 8 + 38. A new
  // preset therefore changes one number in each split and both totals.
  expect(countBy("group")).toEqual({ local: 19, cloud: 27, aggregator: 12, custom: 2 });
  expect(countBy("key")).toEqual({ none: 14, optional: 8, required: 38 });
  expect(distinct(IMAGE_PROVIDER_PRESETS.map(({ id }) => id))).toBe(60);
  expect(distinct(IMAGE_PROVIDER_PRESETS.map(({ label }) => label))).toBe(60);
  expect(IMAGE_PROVIDER_PRESETS.every(({ baseUrl }) => URL.canParse(baseUrl))).toBe(true);
});

test("the first row of a type stands for providers without a preset", () => {
  const first = (type: string) => IMAGE_PROVIDER_PRESETS.find((preset) => preset.type === type)?.id;
  // Filtering for the types without a row makes a failure name them.
  expect(ImageProviderType.options.filter((type) => !first(type))).toEqual([]);
  expect(["a1111", "openai-images", "openai-speech", "fish-audio", "gemini"].map(first)).toEqual([
    "forge",
    "localai",
    "kokoro",
    "fish-speech",
    "gemini",
  ]);
});

test("people can run every local or custom service themselves, without a key", () => {
  const own = IMAGE_PROVIDER_PRESETS.filter(({ group }) => group === "local" || group === "custom");
  // Compared as sets, so a type missing on either side fails, whatever the order.
  expect(new Set(own.map(({ type }) => type))).toEqual(new Set(PersonalImageProviderType.options));
  expect(own.filter(({ key, keyUrl }) => key === "required" || keyUrl)).toEqual([]);
});

test("only four services that need a key have no page for it", () => {
  const without = IMAGE_PROVIDER_PRESETS.filter(({ key, keyUrl }) => key === "required" && !keyUrl);
  expect(without.map(({ id }) => id)).toEqual(["vertex", "azure", "bedrock", "azure-speech"]);
});

test("a preset is found by its id alone", () => {
  expect(imagePreset("forge")).toMatchObject({ label: "Forge", type: "a1111" });
  expect(["openai-images", "ComfyUI", undefined].map(imagePreset)).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});
