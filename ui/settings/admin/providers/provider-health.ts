/*
 * Turns the enabled switch and the last check into a tone and a label. The order counts: a
 * disabled provider is muted even if its check failed, and `ok` is read only after a check.
 */
import type { ProviderStatus } from "@velmora/protocol/models";
import type { ServerHealth } from "../../servers/health-dot.tsx";

export function providerStatus(enabled: boolean, status?: ProviderStatus): ServerHealth {
  if (!enabled) return { tone: "muted", label: "Disabled" };
  if (!status?.checkedAt) return { tone: "muted", label: "Not checked yet" };
  if (!status.ok) return { tone: "danger", label: "Unreachable" };
  return status.warnings.length
    ? { tone: "warning", label: "Connected with warnings" }
    : { tone: "success", label: "Connected" };
}
