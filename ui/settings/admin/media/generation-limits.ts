/** A whole number from 1 on; undefined for anything else. */
export function parseCount(text: string, max: number): number | undefined {
  // Signs, points, exponents and spaces fail the pattern and become 0, which the range check turns
  // into undefined. The setting trims the text before it gets here.
  const count = /^\d+$/.test(text) ? Number(text) : 0;
  return count >= 1 && count <= max ? count : undefined;
}

/** Dollars as people write them, with a point. */
export function parsePositiveNumber(text: string): number | undefined {
  // `Number` alone would read "1e1" as 10, so the pattern comes first. It needs a digit on one
  // side of the point: "5." gives 5, "." gives undefined.
  const amount = /^(\d+\.?\d*|\.\d+)$/.test(text) ? Number(text) : 0;
  return amount > 0 ? amount : undefined;
}

export interface GenerationLimit {
  readonly field: string;
  readonly unit: string;
  readonly parse: (text: string) => number | undefined;
  readonly problem: string;
  /** What holds while nothing is stored; a limit without it can't be taken away. */
  readonly unset?: string;
}

/**
 * Leaving out `unset`, as images do, means an emptied field is refused. With "2", as for videos,
 * emptying it clears the stored value and the field shows 2 as its placeholder.
 */
const perTurn = (field: string, unit: string, max: number, unset?: string): GenerationLimit => ({
  field,
  unit,
  unset,
  parse: (text) => parseCount(text, max),
  problem: `Enter a whole number from 1 to ${max}.`,
});

const perDay = (field: string, unit: string): GenerationLimit => ({
  field,
  unit,
  unset: "No limit",
  // Above this bound a double can't hold each whole number exactly, so a larger count is refused
  // instead of being stored rounded.
  parse: (text) => parseCount(text, Number.MAX_SAFE_INTEGER),
  problem: "Enter a whole number, or leave it empty for no limit.",
});

const spend = (field: string): GenerationLimit => ({
  field,
  unit: "dollars",
  unset: "No limit",
  parse: parsePositiveNumber,
  problem: "Enter dollars, or leave it empty for no limit.",
});

export const IMAGE_LIMITS = [
  perTurn("maxImagesPerTurn", "images", 100),
  perDay("maxImagesPerUserPerDay", "images"),
  spend("maxSpendPerUserPerDayUsd"),
];

export const VIDEO_LIMITS = [
  perTurn("maxVideosPerTurn", "videos", 20, "2"),
  perDay("maxVideosPerUserPerDay", "videos"),
  spend("maxVideoSpendPerUserPerDayUsd"),
];

export const AUDIO_LIMITS = [
  perTurn("maxAudioPerTurn", "sounds", 50, "6"),
  perDay("maxAudioPerUserPerDay", "sounds"),
  spend("maxAudioSpendPerUserPerDayUsd"),
];
