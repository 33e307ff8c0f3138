import type { ProviderStatus } from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { pluralCount } from "../../../client/plural-count.ts";
import { withoutScheme } from "./without-scheme.ts";

/** Where a provider is and how it does, in one line. */
export function providerDetails(
  config: ProviderConfig,
  status: ProviderStatus | undefined,
  keyHint: string | undefined,
): string {
  const healthy = config.enabled && status?.checkedAt && status.ok ? status : undefined;
  const queue = status?.queue;
  return [
    identity(config),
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

function identity({ type, baseUrl }: ProviderConfig): string {
  if (type === "shared") return "Shared with you";
  if (type === "chatgpt" || type === "copilot" || type === "claude-code") return "Signed in";
  return withoutScheme(baseUrl);
}
