/*
 * Turns the service's model list into what can be offered, how each usable model is reached, and
 * which one serves as the fallback. `copilotModels` first drops entries that are malformed,
 * disabled, without tools or in no known format, and then narrows the rest to those that are
 * shown. It adds one entry of its own for the auto model, with limits drawn from the models behind
 * it. Nothing here sends requests or keeps state between calls.
 */
import { Effort } from "@velmora/protocol/models";
import { z } from "zod";
import { arr, rec } from "../../loose-values.ts";
import { listedModel } from "../known-models/listed-model.ts";
import { DEFAULT_CONTEXT } from "../known-models/model-catalog.ts";
import { BASIC_EFFORTS } from "../known-models/provider-efforts.ts";
import type { ListedModel, ProviderInstance } from "../model-adapter.ts";

/** The model that stands for whichever one Copilot picks. */
export const AUTO_MODEL = "auto";

/**
 * Stands in for an entry that names no output limit, both in its own limits and in the context
 * worked out from them.
 */
const DEFAULT_OUTPUT = 16_384;

/** Which of Copilot's two formats a model speaks. */
export type Endpoint = "chat" | "responses";

export interface CopilotModels {
  readonly models: readonly ListedModel[];
  /** Of all models that can be used, also of those that aren't shown. */
  readonly endpoints: ReadonlyMap<string, Endpoint>;
  /** The model that is used when Copilot can't pick one. */
  readonly fallback: string | undefined;
}

const count = z.number().optional();
const flag = z.boolean().optional();

/**
 * Only `id` is required. A field of the wrong type, also a null, fails the whole entry, which is
 * then skipped while the others stay.
 */
const Entry = z.object({
  id: z.string().min(1),
  name: z.string().optional(),
  model_picker_enabled: flag,
  is_chat_fallback: flag,
  policy: z.object({ state: z.string().optional() }).optional(),
  billing: z.object({ auto_discount: z.number().optional() }).optional(),
  supported_endpoints: z.array(z.string()).optional(),
  capabilities: z
    .object({
      limits: z
        .object({
          max_context_window_tokens: count,
          max_output_tokens: count,
          max_prompt_tokens: count,
        })
        .optional(),
      supports: z
        .object({
          tool_calls: flag,
          vision: flag,
          reasoning_effort: z.union([z.boolean(), z.array(z.string())]).optional(),
        })
        .optional(),
    })
    .optional(),
});
type Entry = z.infer<typeof Entry>;

export function copilotModels(instance: ProviderInstance, answer: unknown): CopilotModels {
  // A map keeps the order in which entries were added, so the models appear as the service listed
  // them.
  const usable = new Map<string, Entry>();
  const endpoints = new Map<string, Endpoint>();
  for (const listed of arr(rec(answer).data)) {
    const entry = Entry.safeParse(listed).data;
    // The service's own "auto" is skipped because `autoModel` supplies that entry. Of several
    // usable entries with one id, the first counts.
    if (!entry || entry.id === AUTO_MODEL || usable.has(entry.id)) continue;
    // A missing policy is no obstacle here, but a missing `tool_calls` is.
    if (entry.policy?.state === "disabled" || !entry.capabilities?.supports?.tool_calls) continue;
    // No list, or an empty one, means chat. A list with neither known format gives undefined, and
    // the model is dropped.
    const endpoint = entry.supported_endpoints?.length
      ? endpointOf(entry.supported_endpoints)
      : "chat";
    if (!endpoint) continue;
    usable.set(entry.id, entry);
    endpoints.set(entry.id, endpoint);
  }

  const entries = [...usable.values()];
  // When the picker flag is set on no usable entry, those with an enabled policy are shown
  // instead, and the auto model moves to the front.
  const picked = entries.filter((entry) => entry.model_picker_enabled);
  const isRestricted = picked.length === 0;
  const shown = isRestricted ? entries.filter(({ policy }) => policy?.state === "enabled") : picked;
  const models = shown.map((entry) => modelInfo(instance, entry));
  // Without usable entries there must be no auto model: `Math.min` of nothing is Infinity, which
  // would become its limits.
  const auto = entries.length > 0 ? [autoModel(instance, entries)] : [];
  return {
    models: isRestricted ? [...auto, ...models] : [...models, ...auto],
    endpoints,
    fallback: entries.find((entry) => entry.is_chat_fallback)?.id,
  };
}

/** Undefined when a model is served in no format that we speak. */
export function endpointOf(supported: readonly string[] = []): Endpoint | undefined {
  // Where a model has both, only there does it keep its reasoning from step to step.
  if (supported.includes("/responses")) return "responses";
  // Undefined makes `copilotModels` leave the model out.
  return supported.includes("/chat/completions") ? "chat" : undefined;
}

function modelInfo(instance: ProviderInstance, entry: Entry): ListedModel {
  const supports = entry.capabilities?.supports;
  // The levels also decide the reasoning capability: an empty list means "none".
  const effortLevels = effortLevelsOf(supports?.reasoning_effort);
  return listedModel(instance, entry.id, {
    displayName: entry.name || entry.id,
    ...limitsOf(entry),
    capabilities: {
      tools: "native",
      vision: supports?.vision ?? false,
      pdf: false,
      reasoning: effortLevels.length > 0 ? "effort" : "none",
      caching: false,
    },
    effortLevels,
    source: "detected",
    tier: "full",
  });
}

/** It takes what every model takes that Copilot may pick. */
function autoModel(instance: ProviderInstance, usable: readonly Entry[]): ListedModel {
  // A discount of 0 counts as well, since only undefined is left out. If no entry has one, all
  // usable models form the pool.
  const discounted = usable.filter(({ billing }) => billing?.auto_discount !== undefined);
  const pool = discounted.length > 0 ? discounted : usable;
  // The lowest limits hold for whichever model is picked: with contexts of 128,000 and 200,000 the
  // auto model gets 128,000.
  const limits = pool.map(limitsOf);
  return listedModel(instance, AUTO_MODEL, {
    displayName: "Copilot Auto",
    contextLength: Math.min(...limits.map(({ contextLength }) => contextLength)),
    maxOutput: Math.min(...limits.map(({ maxOutput }) => maxOutput)),
    capabilities: {
      tools: "native",
      vision: pool.some(({ capabilities }) => capabilities?.supports?.vision),
      pdf: false,
      reasoning: "effort",
      caching: false,
    },
    effortLevels: [...BASIC_EFFORTS],
    source: "detected",
    tier: "full",
  });
}

function limitsOf({ capabilities }: Entry): { contextLength: number; maxOutput: number } {
  const limits = capabilities?.limits;
  const maxOutput = limits?.max_output_tokens ?? DEFAULT_OUTPUT;
  const window = limits?.max_context_window_tokens ?? DEFAULT_CONTEXT;
  const prompt = limits?.max_prompt_tokens;
  // The context has to hold prompt and output together. A window of 200,000 with a prompt limit of
  // 128,000 and 16,384 for output gives 144,384; a window of 128,000 would stay as it is.
  const contextLength = prompt === undefined ? window : Math.min(window, prompt + maxOutput);
  return { contextLength, maxOutput };
}

function effortLevelsOf(told: boolean | readonly string[] | undefined): Effort[] {
  if (told === true) return [...BASIC_EFFORTS];
  // Level names that `Effort` doesn't know are dropped one by one; false and undefined give an
  // empty list.
  return told ? told.flatMap((level) => Effort.safeParse(level).data ?? []) : [];
}
