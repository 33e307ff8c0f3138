/*
 * Presents the Claude Code service as a model adapter for one user id, or for none. Listing,
 * status, streaming and plan usage all go to the service together with that id, and forUser makes
 * a sibling adapter for another person. Models from the service are completed with catalog data
 * and defaults before they are listed. Without the service, an adapter that only tells it is
 * unavailable takes its place.
 */
import { Effort } from "@velmora/protocol/models";
import { listedModel } from "../providers/known-models/listed-model.ts";
import {
  anthropicCatalog,
  anthropicRecommendedEffort,
} from "../providers/known-models/model-catalog.ts";
import { ALL_EFFORTS } from "../providers/known-models/provider-efforts.ts";
import type {
  AdapterDeps,
  ListedModel,
  ModelAdapter,
  ProviderInstance,
} from "../providers/model-adapter.ts";
import { unavailableAdapter } from "../providers/unavailable-adapter.ts";
import { unwell } from "../providers/unwell.ts";
import type { ClaudeCodeModel } from "./claude-code.ts";

/**
 * Last resort for the limits, after the program's own numbers and the catalog's.
 */
const DEFAULT_CONTEXT = 200_000;
const DEFAULT_OUTPUT = 32_000;

/** @param userId whose Claude plan is used; null for the one sign-in of a desktop's own backend */
export function createClaudeCodeAdapter(
  instance: ProviderInstance,
  deps: Pick<AdapterDeps, "claudeCode" | "readBlob">,
  userId: string | null = null,
): ModelAdapter {
  const { claudeCode, readBlob } = deps;
  if (!claudeCode) {
    return unavailableAdapter("claude-code", "Claude Code cannot run on this backend.");
  }
  return {
    type: "claude-code",
    listModels: async (signal) => {
      const models = await claudeCode.listModels(userId, signal);
      return models.map((model) => modelInfo(instance, model));
    },
    health: async () => {
      const start = performance.now();
      const { installed, signedIn, version, error } = await claudeCode.status(userId, true);
      if (!installed) return unwell(error ?? "Claude Code is not installed yet.");
      // Of a server's program, this only asks whether people could sign in.
      const isNobodys = userId === null && claudeCode.perPerson;
      // With a null user and a service that works per person, a missing sign-in is no failure.
      // With a user id, or a service shared by all, it is.
      if (!signedIn && !isNobodys) return unwell(error ?? "Not signed in to Claude.");
      const latencyMs = Math.round(performance.now() - start);
      return { ok: true, latencyMs, warnings: [], ...(version && { version }) };
    },
    stream: (request) => claudeCode.stream(userId, request, readBlob),
    planUsage: async () => claudeCode.planUsage(userId),
    // Shares the instance and the service; only the user id differs.
    forUser: async (person) => createClaudeCodeAdapter(instance, deps, person),
  };
}

function modelInfo(instance: ProviderInstance, model: ClaudeCodeModel): ListedModel {
  const { id, displayName, contextWindow, maxOutput } = model;
  const catalog = anthropicCatalog(id);
  // A level that Effort doesn't recognize parses to no data and drops out, instead of failing the
  // whole list.
  const effortLevels = model.effortLevels.flatMap((level) => Effort.safeParse(level).data ?? []);
  const takesEffort = effortLevels.length > 0;
  const recommendedEffort = takesEffort && anthropicRecommendedEffort(id);
  const known = catalog ? "catalog" : "default";
  // The source follows the context window alone. A model outside the catalog starts with 200,000
  // and "default"; once the program reports a window it becomes "detected", even if the number is
  // the same. A model without levels of its own offers all efforts, with reasoning marked as
  // "budget".
  return listedModel(instance, id, {
    displayName,
    contextLength: contextWindow ?? catalog?.contextLength ?? DEFAULT_CONTEXT,
    maxOutput: maxOutput ?? catalog?.maxOutput ?? DEFAULT_OUTPUT,
    capabilities: {
      tools: "native",
      vision: true,
      pdf: true,
      reasoning: takesEffort ? "effort" : "budget",
      caching: true,
    },
    source: contextWindow ? "detected" : known,
    effortLevels: takesEffort ? effortLevels : [...ALL_EFFORTS],
    ...(recommendedEffort && { recommendedEffort }),
    tier: "full",
  });
}
