/*
 * Holds what is known beforehand about Mistral's models: names, token limits, capabilities and the
 * way each one takes reasoning. A lookup matches a model id against the table's keys by longest
 * prefix. Both the model listing and the facts of unlisted models draw on it, and the reasoning
 * kind found here ends up shaping the request body.
 */
import type { Effort } from "@velmora/protocol/models";
import { byLongestPrefix } from "../known-models/by-longest-prefix.ts";
import type { CatalogEntry } from "../known-models/model-catalog.ts";

export type MistralReasoning =
  | { readonly kind: "none" }
  /** On or off. */
  | { readonly kind: "toggle" }
  | { readonly kind: "levels"; readonly levels: readonly string[] };

export interface MistralCatalogEntry extends CatalogEntry {
  readonly mistralReasoning: MistralReasoning;
}

/**
 * CATALOG is declared further down, which works because it is read only when this function is
 * called, after the module has loaded.
 */
export const mistralCatalog = (modelId: string) => byLongestPrefix(CATALOG, modelId);

/**
 * These constants and the helper below must stand before CATALOG, whose entries are computed while
 * the module loads.
 */
const NONE = { kind: "none" } as const;
const TOGGLE = { kind: "toggle" } as const;
const levels = (...names: Effort[]) => ({ kind: "levels", levels: names }) as const;

const M = 1_048_576;
const K = 1024;

/**
 * Limits are in binary units: "mistral-large-4" has a context of 1,048,576 tokens and an output of
 * 256 * 1024 = 262,144.
 */
const CATALOG: Readonly<Record<string, MistralCatalogEntry>> = {
  "mistral-large-4": entry("Mistral Large 4", M, 256 * K, levels("low", "medium", "high")),
  "mistral-medium-latest": entry("Mistral Medium 3.5", 256 * K, 128 * K, TOGGLE),
  "mistral-medium-3-5": entry("Mistral Medium 3.5", 256 * K, 128 * K, TOGGLE),
  "mistral-medium-2604": entry("Mistral Medium 3.5", 256 * K, 128 * K, TOGGLE),
  "mistral-small-2603": entry("Mistral Small 4", 256 * K, 128 * K, TOGGLE),
  "mistral-large-2512": entry("Mistral Large 3", 256 * K, 64 * K, NONE),
  "ministral-14b-2512": entry("Ministral 3 14B", 256 * K, 32 * K, NONE),
  "ministral-8b-2512": entry("Ministral 3 8B", 256 * K, 32 * K, NONE),
  "ministral-3b-2512": entry("Ministral 3 3B", 256 * K, 32 * K, NONE),
  "codestral-2508": entry("Codestral", 128 * K, 32 * K, NONE, { sees: false }),
  "mistral-vibe-cli-latest": entry("Mistral Vibe", 256 * K, 128 * K, TOGGLE),
  "mistral-vibe-cli-fast": entry("Mistral Vibe Fast", 256 * K, 32 * K, TOGGLE),
  "zai-glm-5-3": entry("GLM 5.3", M, 128 * K, levels("low", "high", "max"), { sees: false }),
  "glm-5-2": entry("GLM 5.2", M, 128 * K, levels("low", "medium", "high", "max"), { sees: false }),
  "zai-glm-5-3-flash": entry("GLM 5.3 Flash", M, 128 * K, levels("low", "high", "max")),
  // Without a level it reasons as it likes.
  "deepseek-v4-1-flash": entry("DeepSeek V4.1 Flash", M, 128 * K, levels("low", "high", "max")),
  "voxtral-small-2507": entry("Voxtral Small", 32 * K, 8 * K, NONE, { sees: false }),
};

function entry(
  displayName: string,
  contextLength: number,
  maxOutput: number,
  mistralReasoning: MistralReasoning,
  { sees = true } = {},
): MistralCatalogEntry {
  // Only "levels" needs translating, to "effort"; "none" and "toggle" serve as capability values
  // as they are. A toggle model gets no effortLevels at all.
  const hasLevels = mistralReasoning.kind === "levels";
  return {
    displayName,
    contextLength,
    maxOutput,
    capabilities: {
      tools: "native",
      vision: sees,
      // The service itself reads PDFs for the models that take images.
      pdf: sees,
      reasoning: hasLevels ? "effort" : mistralReasoning.kind,
      caching: true,
    },
    ...(hasLevels && { effortLevels: [...mistralReasoning.levels] }),
    mistralReasoning,
  };
}
