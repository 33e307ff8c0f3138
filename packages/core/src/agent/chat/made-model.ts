/*
 * Builds a resolved model for tests, whose adapter passes each chat request to the given function
 * and streams what it returns. Listing models and the health check give fixed answers, so no
 * provider is needed.
 */
import type { Capabilities, ModelInfo } from "@velmora/protocol/models";
import type { ChatRequest, StreamEvent } from "../../providers/model-adapter.ts";
import type { ResolvedModel } from "../ports.ts";

interface ModelFacts extends Partial<Omit<ModelInfo, "capabilities">> {
  /** The adapter's type. */
  readonly type?: string;
  readonly capabilities?: Partial<Capabilities>;
}

/** For tests: a model that answers as told, and of which only what matters is given. */
export function madeModel(
  answer: (request: ChatRequest) => Iterable<StreamEvent> | AsyncIterable<StreamEvent>,
  { type = "scripted", capabilities, ...info }: ModelFacts = {},
): ResolvedModel {
  // The capabilities are taken out of the other facts beforehand and merged one by one: giving
  // only vision leaves tools at "native". The remaining facts are spread last and replace the
  // defaults whole.
  return {
    adapter: {
      type,
      listModels: async () => [],
      health: async () => ({ ok: true, latencyMs: 0, warnings: [] }),
      async *stream(request) {
        // Delegating with yield* takes plain and async iterables alike, so a test can return a
        // simple array.
        yield* answer(request);
      },
    },
    info: {
      ref: "test/model",
      providerId: "test",
      modelId: "model",
      displayName: "Model",
      contextLength: 100_000,
      maxOutput: 8_000,
      capabilities: {
        tools: "native",
        vision: false,
        pdf: false,
        reasoning: "none",
        caching: false,
        ...capabilities,
      },
      tier: "full",
      source: "detected",
      hidden: false,
      favorite: false,
      order: 0,
      ...info,
    },
  };
}
