import type { PermissionMode } from "@velmora/protocol/settings";

export const PERMISSION_MODE_LABELS: Readonly<Record<PermissionMode, string>> = {
  auto: "Auto",
  default: "Ask",
  acceptEdits: "Accept edits",
  plan: "Plan",
  planAuto: "Plan · Auto",
  bypassPermissions: "Bypass",
};

/** The modes in which a person can let an approved plan be carried out. */
const AFTER_PLAN = ["auto", "default", "acceptEdits"] as const satisfies readonly PermissionMode[];

/**
 * The first sentence of an approved plan's result. Stored conversations hold it, so it is a format
 * and can't be reworded.
 */
export const planApproved = (mode: PermissionMode): string =>
  `The person approved the plan; the permission mode is now ${PERMISSION_MODE_LABELS[mode]}.`;

/** The mode that such a result names; null when the text is none. */
export function approvedMode(result: string): PermissionMode | null {
  return AFTER_PLAN.find((mode) => result.startsWith(planApproved(mode))) ?? null;
}
