/*
 * Sets the ratios, size classes and number of references for Gemini image models.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { aspect, type CapabilityTable } from "./capability-table.ts";

const RATIOS = "1:1 2:3 3:2 3:4 4:3 4:5 5:4 9:16 16:9 21:9".split(" ");
const WIDE_RATIOS = [...RATIOS, "1:4", "4:1", "1:8", "8:1"];

const gemini = (
  ratios: readonly string[],
  classes: readonly string[],
  maxReferences: number,
): Partial<ImageCapabilities> => ({
  family: "gemini",
  sizes: aspect(ratios, classes),
  edit: true,
  maxReferences,
});

/**
 * The last row fits every id, so a new model needs its row above it. Without one it gets 3
 * references instead of 14, and no size classes.
 */
export const GEMINI_MODELS: CapabilityTable = [
  [/^gemini-nano-banana/, gemini(WIDE_RATIOS, ["1K", "2K"], 14)],
  [/^gemini-3\.1-flash-lite-image/, gemini(WIDE_RATIOS, ["1K"], 14)],
  [/^gemini-3\.1-flash-image/, gemini(WIDE_RATIOS, ["512", "1K", "2K"], 14)],
  [/^gemini-3-pro-image/, gemini(RATIOS, ["1K", "2K"], 14)],
  [/./, gemini(RATIOS, [], 3)],
];
