import { PROVIDER_LABELS } from "@velmora/protocol/models";
import type { ModelAdapter, ProviderInstance } from "./model-adapter.ts";

/** For the kinds of providers that this version can't talk to. */
export function createUnavailableAdapter({ type }: ProviderInstance): ModelAdapter {
  const message = `${PROVIDER_LABELS[type]} isn’t available in this version.`;
  return {
    type,
    listModels: async () => [],
    health: async () => ({ ok: false, latencyMs: null, warnings: [], error: message }),
    async *stream() {
      const error = { code: "provider_error", message, retryable: false } as const;
      yield { type: "finish", reason: "error", error };
    },
  };
}
