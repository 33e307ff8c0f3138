import type { HealthResult } from "./model-adapter.ts";

/** The health of a provider whose server wasn't asked. */
export const unwell = (error: string): HealthResult => ({
  ok: false,
  latencyMs: null,
  warnings: [],
  error,
});
