/*
 * Builds the description of a model from one entry of the service's list. Most values come from
 * the entry if it has them, then from the catalog, then from a fixed default. How the model
 * reasons is settled first, because the recommended effort and the effort levels depend on it. The
 * helpers at the end accept capabilities in several shapes, as lists of names or as flags.
 */
import type { ModelInfo, ReasoningSupport } from "@velmora/protocol/models";
import { isRecord, num, rec, str, strings } from "../../loose-values.ts";
import { listedModel } from "../known-models/listed-model.ts";
import { anthropicCatalog, anthropicRecommendedEffort } from "../known-models/model-catalog.ts";
import { ALL_EFFORTS } from "../known-models/provider-efforts.ts";
import type { ListedModel, ProviderInstance } from "../model-adapter.ts";
import { usesBudgetThinking } from "./claude-version.ts";

/** An entry of the service's list, with what the catalog knows where the entry is silent. */
export function anthropicModel(
  instance: ProviderInstance,
  entry: unknown,
): ListedModel | undefined {
  const { capabilities, ...told } = rec(entry);
  const id = str(told.id);
  if (!id) return undefined;
  const catalog = anthropicCatalog(id);
  // Once an entry declares capabilities, they decide alone on vision and PDF: a flag it lacks
  // means no, and the catalog isn't asked.
  const declared = isRecord(capabilities) ? capabilities : undefined;
  const window = num(told.max_input_tokens);
  const reasoning = reasoningOf(id, declared);
  // False for a model with a budget, so the spread below adds no recommendation.
  const recommended = reasoning === "effort" && anthropicRecommendedEffort(id);
  return listedModel(instance, id, {
    displayName: str(told.display_name) ?? catalog?.displayName ?? id,
    contextLength: window ?? catalog?.contextLength ?? 200_000,
    maxOutput: num(told.max_tokens) ?? catalog?.maxOutput ?? 32_000,
    capabilities: {
      tools: "native",
      vision: declared ? isSupported(declared.image_input) : (catalog?.capabilities.vision ?? true),
      pdf: declared ? isSupported(declared.pdf_input) : (catalog?.capabilities.pdf ?? true),
      reasoning,
      caching: true,
    },
    effortLevels: effortLevelsOf(reasoning, declared, catalog),
    source: sourceOf(declared !== undefined || window !== undefined, catalog !== undefined),
    ...(recommended && { recommendedEffort: recommended }),
  });
}

type Declared = Readonly<Record<string, unknown>> | undefined;

function reasoningOf(id: string, declared: Declared): ReasoningSupport {
  // The order of the checks decides. A model with both types gets "effort", while one with only
  // "enabled" gets "budget" even if it lists effort levels.
  const types = thinkingTypesFrom(declared?.thinking);
  // Some models take a level of effort and yet think within a budget alone.
  if (types.includes("adaptive")) return "effort";
  if (types.includes("enabled")) return "budget";
  if (effortLevelsFrom(declared?.effort).length > 0) return "effort";
  if (isSupported(declared?.thinking)) return "budget";
  const fallback = usesBudgetThinking(id) ? "budget" : "effort";
  // For an id that the catalog lacks, the version decides: claude-sonnet-4-5 is below 4.6 and gets
  // "budget", an id without a readable version "effort".
  return anthropicCatalog(id)?.capabilities.reasoning ?? fallback;
}

function effortLevelsOf(
  reasoning: ReasoningSupport,
  declared: Declared,
  catalog: Pick<ModelInfo, "effortLevels"> | undefined,
): string[] {
  // With a budget, neither declared nor catalog levels count and every effort is offered, since
  // thinkingFields turns each into a number of tokens.
  const levels = reasoning === "budget" ? [] : effortLevelsFrom(declared?.effort);
  if (levels.length > 0) return levels;
  const known = reasoning === "budget" ? undefined : catalog?.effortLevels;
  return known ?? [...ALL_EFFORTS];
}

function sourceOf(isDeclared: boolean, isInCatalog: boolean): ModelInfo["source"] {
  // Only declared capabilities or an input limit count as detected; a display name or max_tokens
  // alone doesn't.
  if (isDeclared) return "detected";
  return isInCatalog ? "catalog" : "default";
}

/**
 * Takes true or a record such as { supported: true }; other truthy values count as unsupported.
 */
const isSupported = (flag: unknown): boolean => flag === true || rec(flag).supported === true;

function effortLevelsFrom(effort: unknown): string[] {
  if (Array.isArray(effort)) return strings(effort);
  const { levels, ...flags } = rec(effort);
  if (Array.isArray(levels)) return strings(levels);
  // Flags come out in the order of ALL_EFFORTS, and names it doesn't know are ignored. Lists keep
  // the order of the service.
  return ALL_EFFORTS.filter((level) => isSupported(flags[level]));
}

/**
 * A list is taken as it is; from { adaptive: true, enabled: { supported: false } } only "adaptive"
 * remains.
 */
function thinkingTypesFrom(thinking: unknown): string[] {
  const { types } = rec(thinking);
  if (Array.isArray(types)) return strings(types);
  return Object.entries(rec(types)).flatMap(([type, flag]) => (isSupported(flag) ? type : []));
}
