/*
 * Shows one account as a table row, where its role and safeguards can be changed in place. The
 * selects draw their values from the user in the list and keep no state of their own. A choice
 * goes through update to the server, and the row shows it once userAction has had the list asked
 * again; after a refusal it keeps showing what the list says.
 */
import type { SafeguardsOverride, UserSummary } from "@velmora/protocol/accounts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { formatRelativeTime } from "../../../client/time-format.ts";
import { Badge } from "../../../kit/badge.tsx";
import { Select } from "../../../kit/select.tsx";
import { SettingsTableCell, SettingsTableRow } from "../../settings-table.tsx";
import { useServerSetting } from "../../use-server-setting.ts";
import { ROLE_OPTIONS, type Role } from "./role-options.ts";
import { userAction } from "./use-users.ts";
import { UserOptions } from "./user-options.tsx";
import { UserStatusBadge } from "./user-status-badge.tsx";

interface UserRowProps {
  user: UserSummary;
  /**
   * Locks the role and leaves out the options menu, so admins can't demote, disable or delete
   * themselves from this row. Their own safeguards stay open to change.
   */
  isSelf: boolean;
}

export function UserRow({ user, isSelf }: UserRowProps) {
  const { id, name, username, role, safeguards, lastActiveAt } = user;
  // Used just to word the "inherit" choice, as "Default (on)" or "Default (off)". The account's
  // own value stays "inherit" when the server's setting changes.
  const { value: safeguardsOn } = useServerSetting<boolean>(["safeguards", "enabled"]);
  // Takes one change at a time, so a choice sends just the field that was touched: picking Admin
  // sends the id and role "admin", and leaves safeguards alone. The promise can be dropped, as
  // userAction catches a failed call and shows it.
  const update = (change: { role: Role } | { safeguards: SafeguardsOverride }) =>
    void userAction(() => rpcClient.call("users.update", { id, ...change }));
  return (
    <SettingsTableRow>
      <SettingsTableCell className="max-w-48">
        <span className="flex items-center gap-2">
          <span className="truncate" title={name}>
            {name}
          </span>
          {isSelf && <Badge>You</Badge>}
        </span>
        <span className="block truncate text-sm text-muted">{username}</span>
      </SettingsTableCell>
      <SettingsTableCell className="px-1">
        <Select<Role>
          aria-label={`Role of ${name}`}
          options={ROLE_OPTIONS}
          value={role === "admin" ? "admin" : "user"}
          disabled={isSelf}
          onValueChange={(next) => update({ role: next })}
        />
      </SettingsTableCell>
      <SettingsTableCell className="px-1">
        <Select<SafeguardsOverride>
          aria-label={`Safeguards for ${name}`}
          options={[
            { value: "inherit", label: safeguardsOn ? "Default (on)" : "Default (off)" },
            { value: "on", label: "On" },
            { value: "off", label: "Off" },
          ]}
          value={safeguards}
          onValueChange={(next) => update({ safeguards: next })}
        />
      </SettingsTableCell>
      <SettingsTableCell>
        <UserStatusBadge user={user} />
      </SettingsTableCell>
      <SettingsTableCell className="whitespace-nowrap text-secondary">
        {lastActiveAt === null ? "Never" : formatRelativeTime(lastActiveAt)}
      </SettingsTableCell>
      <SettingsTableCell className="pl-0 text-right">
        {!isSelf && <UserOptions user={user} />}
      </SettingsTableCell>
    </SettingsTableRow>
  );
}
