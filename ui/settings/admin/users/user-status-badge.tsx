/*
 * Picks one badge for an account: being disabled outranks a temporary password, and with neither
 * it is active.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import { Badge } from "../../../kit/badge.tsx";

export function UserStatusBadge({ user }: { user: UserSummary }) {
  if (user.disabled) return <Badge tone="danger">Disabled</Badge>;
  if (user.mustChangePassword) return <Badge tone="warning">Temporary password</Badge>;
  return <Badge tone="success">Active</Badge>;
}
