/** What providers leave out about their well-known models. */
import type { Effort, ModelInfo } from "@velmora/protocol/models";
import { byLongestPrefix } from "./by-longest-prefix.ts";
import { newestOfFamily } from "./newest-of-family.ts";
import { ALL_EFFORTS, BASIC_EFFORTS, OPENAI_EFFORTS } from "./provider-efforts.ts";

/**
 * Only what is the same wherever the model is served; the ids and the tier are added when it is
 * listed.
 */
export type CatalogEntry = Pick<
  ModelInfo,
  "displayName" | "contextLength" | "maxOutput" | "capabilities" | "effortLevels"
>;

/** Assumed when a server reports no context window. */
export const DEFAULT_CONTEXT = 32_768;

/**
 * Undefined for an id that neither begins with a key nor is newer than its whole family. The table
 * is read at the call, so it may be declared further down, but nothing may call this while the
 * module still loads.
 */
export const anthropicCatalog = (modelId: string) => known(ANTHROPIC, modelId);

export const openaiCatalog = (modelId: string) => known(OPENAI, modelId);

/** The level at which the effort control starts, for each mode. */
export const anthropicRecommendedEffort = (modelId: string) =>
  byLongestPrefix(ANTHROPIC_RECOMMENDED, modelId) ?? newestOfFamily(ANTHROPIC_RECOMMENDED, modelId);

/** A model that came out later is like its newest sibling, but for its name. */
function known(
  catalog: Readonly<Record<string, CatalogEntry>>,
  modelId: string,
): CatalogEntry | undefined {
  // A key that matches goes first, so that a dated id keeps the proper display name:
  // "gpt-5-mini-2025-08-07" takes "gpt-5-mini", not the shorter "gpt-5".
  const entry = byLongestPrefix(catalog, modelId);
  if (entry) return entry;
  // Only for an id above the newest of its family: "gpt-6.3-sol" borrows from "gpt-6.2-sol", but
  // "gpt-5.7-sol" gets nothing, since 5.7 is below 6.2.
  const sibling = newestOfFamily(catalog, modelId);
  // The copy is shallow: capabilities and levels are the sibling's own objects, so a caller must
  // not change them.
  return sibling && { ...sibling, displayName: modelId };
}

/**
 * The order of the entries has no effect, as lookups sort by key length or version. A new key also
 * becomes the model for later ones of its family once its version is the highest.
 */
const ANTHROPIC: Readonly<Record<string, CatalogEntry>> = {
  "claude-opus-5-6": anthropic("Claude Opus 5.6", 1_000_000, 128_000, "effort"),
  "claude-sonnet-5-6": anthropic("Claude Sonnet 5.6", 1_000_000, 128_000, "effort"),
  "claude-fable-5-2": anthropic("Claude Fable 5.2", 1_000_000, 128_000, "effort"),
  "claude-opus-5-5": anthropic("Claude Opus 5.5", 1_000_000, 128_000, "effort"),
  "claude-sonnet-5-5": anthropic("Claude Sonnet 5.5", 1_000_000, 128_000, "effort"),
  "claude-haiku-5-5": anthropic("Claude Haiku 5.5", 1_000_000, 128_000, "effort"),
  "claude-fable-5-1": anthropic("Claude Fable 5.1", 1_000_000, 128_000, "effort"),
  "claude-opus-4-6": anthropic("Claude Opus 4.6", 200_000, 128_000, "effort"),
  "claude-sonnet-4-6": anthropic("Claude Sonnet 4.6", 200_000, 64_000, "effort"),
  "claude-opus-4-5": anthropic("Claude Opus 4.5", 200_000, 64_000, "budget"),
  "claude-sonnet-4-5": anthropic("Claude Sonnet 4.5", 200_000, 64_000, "budget"),
  "claude-haiku-4-5": anthropic("Claude Haiku 4.5", 200_000, 64_000, "budget"),
  "claude-opus-4-1": anthropic("Claude Opus 4.1", 200_000, 32_000, "budget"),
};

/**
 * Names after the version make families of their own, so "gpt-6.3-astra" says nothing about a
 * later sol. The ids "gpt-4o", "o3" and "o4-mini" don't fit the pattern for versions: they are
 * found by their key or with a suffix after a dash, but never stand in for newer models.
 */
const OPENAI: Readonly<Record<string, CatalogEntry>> = {
  "gpt-6.3-astra": openai("GPT-6.3 Astra", 1_050_000, 128_000, ALL_EFFORTS),
  "gpt-6.2-astra": openai("GPT-6.2 Astra", 1_050_000, 128_000, ALL_EFFORTS),
  "gpt-6.2-sol": openai("GPT-6.2 Sol", 1_050_000, 128_000, ALL_EFFORTS),
  "gpt-6.1-terra": openai("GPT-6.1 Terra", 1_050_000, 128_000, ALL_EFFORTS),
  "gpt-6-sol": openai("GPT-6 Sol", 1_050_000, 128_000, ALL_EFFORTS),
  "gpt-5.6-sol": openai("GPT-5.6 Sol", 1_050_000, 128_000, ALL_EFFORTS),
  "gpt-5.6-terra": openai("GPT-5.6 Terra", 1_050_000, 128_000, ALL_EFFORTS),
  "gpt-5.6-luna": openai("GPT-5.6 Luna", 1_050_000, 128_000, ALL_EFFORTS),
  "gpt-6-astra": openai("GPT-6 Astra", 1_050_000, 128_000, OPENAI_EFFORTS),
  "gpt-6.1-sol": openai("GPT-6.1 Sol", 1_050_000, 128_000, OPENAI_EFFORTS),
  "gpt-6-luna": openai("GPT-6 Luna", 1_050_000, 128_000, OPENAI_EFFORTS),
  "gpt-5.5": openai("GPT-5.5", 1_050_000, 128_000, OPENAI_EFFORTS),
  "gpt-5.4": openai("GPT-5.4", 1_050_000, 128_000, OPENAI_EFFORTS),
  "gpt-5.2": openai("GPT-5.2", 400_000, 128_000, OPENAI_EFFORTS),
  "gpt-5.1": openai("GPT-5.1", 400_000, 128_000, BASIC_EFFORTS),
  "gpt-5": openai("GPT-5", 400_000, 128_000, BASIC_EFFORTS),
  "gpt-5-mini": openai("GPT-5 mini", 400_000, 128_000, BASIC_EFFORTS),
  "gpt-5-nano": openai("GPT-5 nano", 400_000, 128_000, BASIC_EFFORTS),
  "gpt-4.1": openai("GPT-4.1", 1_047_576, 32_768, []),
  "gpt-4.1-mini": openai("GPT-4.1 mini", 1_047_576, 32_768, []),
  "gpt-4o": openai("GPT-4o", 128_000, 16_384, []),
  "gpt-4o-mini": openai("GPT-4o mini", 128_000, 16_384, []),
  o3: openai("o3", 200_000, 100_000, BASIC_EFFORTS),
  "o4-mini": openai("o4-mini", 200_000, 100_000, BASIC_EFFORTS),
  "o3-mini": openai("o3-mini", 200_000, 100_000, BASIC_EFFORTS, { seesFiles: false }),
};

/**
 * Kept apart from the catalog, and the keys differ: "claude-opus-5" is only here, while
 * "claude-opus-4-5" is only there and gets no recommendation, being older than the newest opus. A
 * caller has to expect undefined even for a model that the catalog knows.
 */
const ANTHROPIC_RECOMMENDED: Readonly<Record<string, NonNullable<ModelInfo["recommendedEffort"]>>> =
  {
    "claude-opus-5-6": { code: "medium", chat: "medium", work: "medium" },
    "claude-sonnet-5-6": { code: "medium", chat: "medium", work: "medium" },
    "claude-fable-5-2": { code: "high", chat: "medium", work: "medium" },
    "claude-opus-5-5": { code: "medium", chat: "medium", work: "medium" },
    "claude-sonnet-5-5": { code: "medium", chat: "medium", work: "medium" },
    "claude-haiku-5-5": { code: "medium", chat: "medium", work: "medium" },
    "claude-fable-5-1": { code: "high", chat: "medium", work: "medium" },
    "claude-fable-5": { code: "high", chat: "high", work: "high" },
    "claude-opus-5": { code: "high", chat: "high", work: "high" },
    "claude-opus-4-8": { code: "high", chat: "high", work: "high" },
    "claude-sonnet-5": { code: "high", chat: "medium", work: "high" },
    "claude-opus-4-7": { code: "xhigh", chat: "xhigh", work: "xhigh" },
    "claude-opus-4-6": { code: "high", chat: "medium", work: "medium" },
    "claude-sonnet-4-6": { code: "high", chat: "low", work: "medium" },
  };

/**
 * Has to stay a function declaration: the table above calls it while the module loads, when a
 * constant down here would not be set yet.
 */
function anthropic(
  displayName: string,
  contextLength: number,
  maxOutput: number,
  reasoning: "effort" | "budget",
): CatalogEntry {
  // Models with a thinking budget get no levels: spreading false adds no key. The others each get
  // their own copy of the list, so that entries don't share one array.
  return {
    displayName,
    contextLength,
    maxOutput,
    capabilities: { tools: "native", vision: true, pdf: true, reasoning, caching: true },
    ...(reasoning === "effort" && { effortLevels: [...ALL_EFFORTS] }),
  };
}

/**
 * An empty list of efforts stands for a model that doesn't reason, such as "gpt-4o". Without
 * files, a model takes neither images nor PDFs; "o3-mini" is the only one here.
 */
function openai(
  displayName: string,
  contextLength: number,
  maxOutput: number,
  efforts: readonly Effort[],
  { seesFiles = true } = {},
): CatalogEntry {
  // Derived from the list, so that a model can't claim effort levels and have none, or the other
  // way round.
  const reasoning = efforts.length > 0 ? "effort" : "none";
  return {
    displayName,
    contextLength,
    maxOutput,
    capabilities: {
      tools: "native",
      vision: seesFiles,
      pdf: seesFiles,
      reasoning,
      caching: true,
    },
    ...(efforts.length > 0 && { effortLevels: [...efforts] }),
  };
}
