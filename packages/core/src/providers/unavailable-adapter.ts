import type { ModelAdapter } from "./model-adapter.ts";
import { unwell } from "./unwell.ts";

/** For a provider that this backend can't use at all, which its health and every reply tell. */
export function unavailableAdapter(type: string, message: string): ModelAdapter {
  return {
    type,
    listModels: async () => [],
    health: async () => unwell(message),
    async *stream() {
      const error = { code: "provider_auth", message, retryable: false } as const;
      yield { type: "finish", reason: "error", error };
    },
  };
}
