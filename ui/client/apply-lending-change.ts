import type { DeviceLending } from "@velmora/protocol/device-lending";
import type { LendingChange } from "@velmora/protocol/lending-change";
import { desktopBridge } from "./platform.ts";
import { queryClient } from "./query-client.ts";
import { queryKeys } from "./query-keys.ts";

/** Changes what this computer lends its server; null where there is nothing to lend. */
export async function applyLendingChange(change: LendingChange): Promise<DeviceLending | null> {
  if (!desktopBridge?.lending) return null;
  const lending = await desktopBridge.lending.change(change);
  queryClient.setQueryData(queryKeys.lending, lending);
  return lending;
}
