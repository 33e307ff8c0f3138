/*
 * Turns the service's answer about its models into the app's model list, along with the facts that
 * requests need later. Cards are first reduced to one per model, then filtered to usable chat
 * models, and their gaps are filled from the catalog. For ids that were never listed, the facts
 * come from the catalog alone.
 */
import type { ReasoningSupport } from "@velmora/protocol/models";
import { arr, num, rec, str, strings } from "../../loose-values.ts";
import { listedModel } from "../known-models/listed-model.ts";
import { DEFAULT_CONTEXT } from "../known-models/model-catalog.ts";
import type { ListedModel, ProviderInstance } from "../model-adapter.ts";
import { type MistralReasoning, mistralCatalog } from "./mistral-catalog.ts";

/** What a request needs to know of its model. */
export interface MistralModelFacts {
  readonly reasoning: MistralReasoning;
  /** Whether PDFs go to it as they are. */
  readonly pdf: boolean;
}

export interface MistralModel {
  readonly model: ListedModel;
  /** The other ids under which the service knows it. */
  readonly aliases: readonly string[];
  readonly facts: MistralModelFacts;
}

type Card = Readonly<Record<string, unknown>>;

/** The chat models of the service's list, each of them once. */
export function mistralModels(
  instance: ProviderInstance,
  answer: unknown,
  now: number,
): MistralModel[] {
  return uniqueModels(arr(rec(answer).data)).flatMap((card) => {
    const model = mistralModel(instance, card, now);
    if (!model) return [];
    const facts = { reasoning: reasoningOf(model), pdf: model.capabilities.pdf };
    return { model, aliases: strings(card.aliases), facts };
  });
}

/**
 * An id that the catalog doesn't know gets the cautious choice: no reasoning fields, and PDFs sent
 * as text.
 */
export function factsOfUnlisted(modelId: string): MistralModelFacts {
  const known = mistralCatalog(modelId);
  return {
    reasoning: known?.mistralReasoning ?? { kind: "none" },
    pdf: known?.capabilities.pdf ?? false,
  };
}

/** The service lists a model again under each alias; its own card carries its name as the id. */
function uniqueModels(entries: readonly unknown[]): Card[] {
  const byName = new Map<string, Card>();
  for (const card of entries.map(rec)) {
    const id = str(card.id);
    if (id === undefined) continue;
    const name = str(card.name) ?? id;
    // The first card of a name is kept until the one whose id equals the name replaces it. With
    // ids "x-latest" and "x-1", both named "x-1", the second wins whatever their order.
    if (!byName.has(name) || id === name) byName.set(name, card);
  }
  return [...byName.values()];
}

function mistralModel(
  instance: ProviderInstance,
  card: Card,
  now: number,
): ListedModel | undefined {
  const id = str(card.id) ?? "";
  const can = rec(card.capabilities);
  // A missing or unreadable date parses to NaN, and NaN <= now is false, so such a model stays in
  // the list.
  const endsAt = Date.parse(str(card.deprecation) ?? "");
  if (!id || can.completion_chat !== true || card.archived === true || endsAt <= now) {
    return undefined;
  }
  // The name is tried second, for a card whose id is an alias that the catalog doesn't have.
  const known = mistralCatalog(id) ?? mistralCatalog(str(card.name) ?? "");
  // The service's own figure for the context comes before the catalog's. The output limit is then
  // held within it: an unknown model with a context of 8,192 gets 8,192 rather than 32,768.
  const contextLength = num(card.max_context_length) ?? known?.contextLength ?? DEFAULT_CONTEXT;
  const vision = can.vision === true || known?.capabilities.vision === true;
  const declared: ReasoningSupport = can.reasoning === true ? "effort" : "none";
  // For reasoning it is the other way round: the catalog wins over what the card declares.
  const reasoning = known?.capabilities.reasoning ?? declared;
  return listedModel(instance, id, {
    displayName: known?.displayName ?? id,
    contextLength,
    maxOutput: Math.min(known?.maxOutput ?? 32_768, contextLength),
    capabilities: {
      tools: can.function_calling === false ? "prompted" : "native",
      vision,
      pdf: vision,
      reasoning,
      caching: true,
    },
    source: "detected",
    // Every model that reasons takes this level.
    effortLevels: known || reasoning === "none" ? known?.effortLevels : ["high"],
  });
}

/**
 * An uncatalogued model that reasons is treated as having levels, with "high" as the fallback.
 */
function reasoningOf({ modelId, capabilities, effortLevels }: ListedModel): MistralReasoning {
  const known = mistralCatalog(modelId);
  if (known) return known.mistralReasoning;
  if (capabilities.reasoning !== "effort") return { kind: "none" };
  return { kind: "levels", levels: effortLevels ?? ["high"] };
}
