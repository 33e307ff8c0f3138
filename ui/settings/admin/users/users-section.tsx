/*
 * Shows the accounts in a table, with a button that opens the dialog for adding one. Those still
 * waiting for approval are left out, as PendingSection shows them from the same query.
 */
import { Plus } from "lucide-react";
import { useAccount } from "../../../client/account-queries.ts";
import { useDialogState } from "../../../client/use-dialog-state.ts";
import { Button } from "../../../kit/button.tsx";
import { settingMeta } from "../../setting-meta.ts";
import { SettingsSection } from "../../settings-section.tsx";
import { SettingsTable } from "../../settings-table.tsx";
import { AddUserDialog } from "./add-user-dialog.tsx";
import { useUsers } from "./use-users.ts";
import { UserRow } from "./user-row.tsx";

/**
 * In the order of the cells that UserRow draws, so the two have to change together.
 */
const columns = [
  { label: "Name" },
  { label: "Role" },
  { label: "Safeguards" },
  { label: "Status" },
  { label: "Last active" },
  { label: "Actions", hidden: true },
];

export function UsersSection() {
  const { label, description } = settingMeta("users.list");
  // The empty default lets the table draw its headings while the list is loading.
  const { data: users = [] } = useUsers();
  // Just its id is used, to find the admin's own row and mark it for UserRow.
  const { account } = useAccount();
  // A new key makes React build the dialog afresh, without the former input or password.
  const { key, show, ...adding } = useDialogState();
  return (
    <SettingsSection
      id="users.list"
      title={label}
      description={description}
      action={
        <Button size="sm" variant="primary" leadingIcon={Plus} onClick={show}>
          Add user
        </Button>
      }
    >
      <SettingsTable label={label} columns={columns}>
        {users
          .filter(({ role }) => role !== "pending")
          .map((user) => (
            <UserRow key={user.id} user={user} isSelf={user.id === account?.id} />
          ))}
      </SettingsTable>
      <AddUserDialog key={key} {...adding} />
    </SettingsSection>
  );
}
