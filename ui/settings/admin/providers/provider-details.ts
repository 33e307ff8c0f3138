/*
 * Builds a one-line summary of a provider by listing the parts that may apply, dropping the falsy
 * ones and joining the rest with a middle dot.
 */
import type { ProviderStatus } from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { pluralCount } from "../../../client/plural-count.ts";

/** Where a provider is and how it does, in one line. */
export function providerDetails(
  identity: string,
  { enabled }: ProviderConfig,
  status: ProviderStatus | undefined,
  keyHint: string | undefined,
): string {
  // Latency and model count need an enabled provider whose check has run and succeeded. The queue
  // part below doesn't depend on this.
  const healthy = enabled && status?.checkedAt && status.ok ? status : undefined;
  const queue = status?.queue;
  return [
    identity,
    typeof healthy?.latencyMs === "number" && `${Math.round(healthy.latencyMs)} ms`,
    healthy && pluralCount(healthy.modelCount, "model"),
    queue && queue.modelsAtOnce !== null && requestsAtOnce(queue.parallel),
    keyHint && `Key ${keyHint}`,
  ]
    .filter(Boolean)
    .join(" · ");
}

const requestsAtOnce = (count: number) =>
  count === 1 ? "One request at a time" : `${count} requests at once`;
