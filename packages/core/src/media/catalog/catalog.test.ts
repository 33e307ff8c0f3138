/*
 * Checks that ids land on the intended rows of the capability tables, and that a row is merged
 * with its base field by field.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { expect, test } from "vitest";
import { BFL_MODELS } from "./bfl-models.ts";
import {
  ASPECT_DEFAULTS,
  type CapabilityTable,
  HOSTED_DEFAULTS,
  lookUp,
} from "./capability-table.ts";
import { IDEOGRAM_MODELS } from "./ideogram-models.ts";
import { GPT_IMAGE_1, OPENAI_MODELS } from "./openai-models.ts";
import { STABILITY_MODELS } from "./stability-models.ts";
import { TOGETHER_MODELS } from "./together-models.ts";
import { XAI_MODELS } from "./xai-models.ts";

// Only the fields named in a case are compared, so it can name just those that tell its row from
// its neighbours. The cases with HOSTED_DEFAULTS are ids that fit no row.
test.each<[CapabilityTable, id: string, expected: Partial<ImageCapabilities>]>([
  [OPENAI_MODELS, "chatgpt-image-latest", GPT_IMAGE_1],
  [OPENAI_MODELS, "dall-e-3", HOSTED_DEFAULTS],
  [IDEOGRAM_MODELS, "ideogram-4-5-turbo", { mask: true, transparent: true, maxReferences: 5 }],
  [IDEOGRAM_MODELS, "ideogram-4-turbo", { mask: false, maxReferences: 1 }],
  [BFL_MODELS, "flux-3-image-preview", HOSTED_DEFAULTS],
  [TOGETHER_MODELS, "black-forest-labs/flux.1-schnell", { defaults: { steps: 4 } }],
  [STABILITY_MODELS, "stable-image-core", { edit: false }],
  [XAI_MODELS, "grok-imagine-image", { maxReferences: 3 }],
  [XAI_MODELS, "grok-imagine-image-2.0", { maxReferences: 5 }],
])("%# %s", (table, id, expected) => {
  expect(lookUp(table, id)).toMatchObject(expected);
});

test("a row replaces whole fields of the base", () => {
  const { sizes } = lookUp(OPENAI_MODELS, "gpt-image-2", { ...ASPECT_DEFAULTS, ...GPT_IMAGE_1 });
  // Six shapes in three sizes are 18 pairs; the 3 squares stay single and the other 15 are also
  // turned, which makes 3 + 30 = 33.
  expect(sizes.kind === "fixed" && sizes.list).toHaveLength(33);
});
