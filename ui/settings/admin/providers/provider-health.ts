import type { ProviderStatus } from "@velmora/protocol/models";

export interface ProviderHealth {
  tone: "muted" | "success" | "warning" | "danger";
  label: string;
}

export function providerStatus(enabled: boolean, status?: ProviderStatus): ProviderHealth {
  if (!enabled) return { tone: "muted", label: "Disabled" };
  if (!status?.checkedAt) return { tone: "muted", label: "Not checked yet" };
  if (!status.ok) return { tone: "danger", label: "Unreachable" };
  return status.warnings.length
    ? { tone: "warning", label: "Connected with warnings" }
    : { tone: "success", label: "Connected" };
}
