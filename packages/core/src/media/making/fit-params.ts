/*
 * Turns a loose wish for a picture into parameters within one model's capabilities. `fitParams`
 * settles the size first, then the simple yes-or-no wishes, then tuning, LoRAs, input pictures and
 * the mask. The helpers all push to one array of notes that `fitParams` creates, so the order of
 * the calls is the order in which the notes are read. Nothing here throws for a wish that can't be
 * met: the value is dropped, lowered or replaced.
 */
import type { ImageCapabilities, ImageTuning } from "@velmora/protocol/images";
import {
  closestRatio,
  fixedSize,
  freeSize,
  parseRatio,
  type SizeWord,
  sizeClass,
} from "../image-sizes.ts";
import type { ImageRequest, LoraChoice } from "../media-adapter.ts";

/** What somebody wants, in loose terms. */
export interface ImageAsk {
  /**
   * Free text such as "16:9", "16 / 9" or "16X9".
   */
  readonly aspectRatio?: string;
  readonly size?: SizeWord;
  readonly count?: number;
  readonly quality?: ImageRequest["quality"];
  readonly negativePrompt?: string;
  /**
   * 0 is a seed like any other; only undefined means that none was asked for.
   */
  readonly seed?: number;
  readonly transparent?: boolean;
  readonly tuning?: ImageTuning;
  readonly loras?: readonly { readonly name: string; readonly weight?: number }[];
  /** How many pictures there are to work from. */
  readonly references?: number;
  readonly mask?: boolean;
}

/** What a model is sent for it. */
export interface ImageFit
  extends Pick<ImageRequest, "count" | "quality" | "negativePrompt" | "seed" | "transparent">,
    FittedSize {
  readonly tuning: ImageTuning;
  readonly loras: readonly LoraChoice[];
  /** How many of the pictures may go. */
  readonly references: number;
  readonly mask: boolean;
  /** What had to change, in whole sentences. */
  readonly notes: readonly string[];
}

type FittedSize = Pick<ImageRequest, "width" | "height" | "aspectRatio" | "sizeClass">;

/** What is asked becomes what the model takes: nothing is refused, and each change gets a note. */
export function fitParams(
  capabilities: ImageCapabilities,
  ask: ImageAsk,
  adminTuning: ImageTuning = {},
): ImageFit {
  // Filled by the helpers as they run, and returned as it is.
  const notes: string[] = [];
  const { maxCount } = capabilities;
  const asked = ask.count ?? 1;
  // Has to come before the note on the count, as the notes keep the order of the calls.
  const size = fitSize(capabilities, ask, notes);
  if (asked > maxCount) notes.push(`This model makes ${maxCount} at a time.`);

  /** Whether a wish can be met; one that nobody has isn't worth a note. */
  const may = (wanted: boolean, can: boolean, note: string) => {
    if (wanted && !can) notes.push(note);
    return wanted && can;
  };
  const { negativePrompt, seed } = ask;
  // An empty prompt counts as no wish, so it gets no note either.
  const negative = may(
    Boolean(negativePrompt),
    capabilities.negativePrompt,
    "This model takes no negative prompt, so it was left out.",
  );
  const seeded = may(seed !== undefined, capabilities.seed, "This model can't repeat a seed.");
  const transparent = may(
    ask.transparent === true,
    capabilities.transparent,
    "This model can't make a transparent background.",
  );
  // A count below 1 is raised to 1 without a note; 4 with a maximum of 1 becomes 1. Spreading
  // `false` adds no key, so a wish that failed is absent from the result. The properties are
  // evaluated from top to bottom, which sets the order of the remaining notes.
  return {
    ...size,
    count: Math.min(Math.max(1, asked), maxCount),
    quality: ask.quality ?? "standard",
    ...(negative && { negativePrompt }),
    ...(seeded && { seed }),
    ...(transparent && { transparent }),
    tuning: fitTuning(capabilities, ask.tuning, adminTuning, notes),
    loras: fitLoras(capabilities, ask.loras, notes),
    references: fitReferences(capabilities, ask, notes),
    mask: may(
      ask.mask === true,
      capabilities.mask,
      "This model can't change one area, so the mask was left out.",
    ),
    notes,
  };
}

function fitSize({ sizes }: ImageCapabilities, ask: ImageAsk, notes: string[]): FittedSize {
  const { aspectRatio, size = "medium" } = ask;
  const asked = parseRatio(aspectRatio);
  // Empty text is treated like a missing ratio: square, but without a note.
  if (aspectRatio && !asked) notes.push(`"${aspectRatio}" isn't an aspect ratio, so it's square.`);
  const ratio = asked ?? 1;
  switch (sizes.kind) {
    case "free":
      return freeSize(sizes, ratio, size);
    case "fixed":
      return fixedSize(sizes.list, ratio, size) ?? {};
    case "aspect": {
      // Without a matching class the key is left out, and the ratio goes alone.
      const name = sizeClass(sizes.classes, size);
      return { aspectRatio: closestRatio(sizes.ratios, ratio), ...(name && { sizeClass: name }) };
    }
  }
}

function fitTuning(
  { tunable, defaults = {}, samplers, schedulers }: ImageCapabilities,
  asked: ImageTuning = {},
  adminTuning: ImageTuning,
  notes: string[],
): ImageTuning {
  if (!tunable) {
    // Only the caller's own settings are worth a note; the admin's are dropped silently.
    if (Object.keys(asked).length > 0) notes.push("This model takes no sampling settings.");
    return {};
  }
  // Later spreads win, key by key: with defaults of 25 steps and guidance 7, an admin's 9 steps
  // give 9 and 7.
  const tuning = { ...defaults, ...adminTuning, ...asked };
  const check = (kind: "sampler" | "scheduler", known: readonly string[] | undefined) => {
    const name = tuning[kind];
    // Without a list of known names, any name passes; an empty list lets none pass.
    if (!name || !known || known.includes(name)) return;
    notes.push(`${kind === "sampler" ? "Sampler" : "Scheduler"} "${name}" isn't available here.`);
    // Falls back to the model's default, even where the admin's choice was overridden by the
    // caller's. Without a default the key goes.
    if (defaults[kind]) tuning[kind] = defaults[kind];
    else delete tuning[kind];
  };
  // Checks the merged settings, so an admin's name can be turned down too.
  check("sampler", samplers);
  check("scheduler", schedulers);
  return tuning;
}

function fitLoras(
  capabilities: ImageCapabilities,
  asked: ImageAsk["loras"] = [],
  notes: string[],
): LoraChoice[] {
  return asked.flatMap(({ name, weight = 1 }) => {
    // The weight defaults to 1 only when it is undefined, so 0 stays 0. A model without a list of
    // LoRAs takes none.
    if (capabilities.loras?.includes(name)) return [{ name, weight }];
    notes.push(`LoRA "${name}" isn't available here.`);
    return [];
  });
}

function fitReferences(
  { edit, mask, maxReferences, maxReferencesWithMask = maxReferences }: ImageCapabilities,
  { references: offered = 0, mask: isMasked }: ImageAsk,
  notes: string[],
): number {
  if (offered === 0) return 0;
  if (!edit) {
    notes.push("This model can't use input images, so they were left out.");
    return 0;
  }
  // A mask that the model can't use is dropped anyway, so it mustn't lower the limit.
  const most = mask && isMasked ? maxReferencesWithMask : maxReferences;
  if (offered > most) {
    // Mentions the mask only if it is what lowers the limit: 3 instead of 5, say.
    const beside = most < maxReferences ? " beside a mask" : "";
    notes.push(`This model takes ${most} input image${most === 1 ? "" : "s"}${beside}.`);
  }
  return Math.min(offered, most);
}
