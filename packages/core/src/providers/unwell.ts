import type { HealthResult } from "./model-adapter.ts";

/** The health of a provider that wasn't reached. */
export const unwell = (error: string): HealthResult => ({
  ok: false,
  latencyMs: null,
  warnings: [],
  error,
});
