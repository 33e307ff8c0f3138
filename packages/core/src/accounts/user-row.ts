/*
 * Describes an account as the store keeps it and turns it into the summary given to the protocol's
 * side. The summary leaves out the password hash and says only whether there is one, and it turns
 * the stored 0 or 1 and the nullable time of disabling into booleans. The person's own limits are
 * kept as text and parsed again for each summary.
 */
import type { SafeguardsOverride, UserRole, UserSummary } from "@velmora/protocol/accounts";
import { UserLimits } from "@velmora/protocol/limits";
import type { Fields } from "../store/record-table.ts";

/** A stored account. */
export interface UserRow {
  readonly id: string;
  readonly username: string;
  readonly name: string;
  readonly role: UserRole;
  /** Empty for an account without a password. */
  readonly passwordHash: string;
  readonly mustChangePassword: 0 | 1;
  readonly avatarBlob: string | null;
  /** The JSON text of the person's own limits. */
  readonly limits: string | null;
  readonly safeguards: SafeguardsOverride;
  readonly createdAt: number;
  readonly updatedAt: number;
  readonly lastActiveAt: number | null;
  readonly disabledAt: number | null;
}

export const userFields: Fields<UserRow> = {
  id: "value",
  username: "value",
  name: "value",
  role: "value",
  passwordHash: "value",
  mustChangePassword: "value",
  avatarBlob: "value",
  limits: "value",
  safeguards: "value",
  createdAt: "value",
  updatedAt: "value",
  lastActiveAt: "value",
  disabledAt: "value",
};

export function toUserSummary(row: UserRow): UserSummary {
  const limits = userLimitsOf(row);
  return {
    id: row.id,
    username: row.username,
    name: row.name,
    role: row.role,
    avatar: row.avatarBlob,
    mustChangePassword: row.mustChangePassword === 1,
    hasPassword: row.passwordHash !== "",
    disabled: row.disabledAt !== null,
    safeguards: row.safeguards,
    ...(limits ? { limits } : {}),
    createdAt: row.createdAt,
    lastActiveAt: row.lastActiveAt,
  };
}

/** Limits that can't be read count as none of the person's own. */
function userLimitsOf({ limits }: Pick<UserRow, "limits">): UserLimits | undefined {
  if (limits === null) return undefined;
  try {
    // Two failures end alike: text that isn't JSON throws and reaches the catch, while JSON of the
    // wrong shape makes safeParse answer without `data`, so undefined is returned without an
    // exception.
    return UserLimits.safeParse(JSON.parse(limits)).data;
  } catch {
    return undefined;
  }
}
