/*
 * Lists the invite codes that can still be used, and lets an admin create or revoke them. The list
 * comes from one query, asked anew at each mount, and is narrowed here to the open codes. Revoking
 * marks that query stale, and InviteDialog does the same after creating a code, so neither has to
 * edit the list itself.
 */
import { useQuery } from "@tanstack/react-query";
import { Ticket } from "lucide-react";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { formatDate, formatRelativeTime } from "../../../client/time-format.ts";
import { toastError } from "../../../client/toast-error.ts";
import { useDialogState } from "../../../client/use-dialog-state.ts";
import { Button } from "../../../kit/button.tsx";
import { settingMeta } from "../../setting-meta.ts";
import { SettingsSection } from "../../settings-section.tsx";
import { SettingsTable, SettingsTableCell, SettingsTableRow } from "../../settings-table.tsx";
import { InviteDialog } from "./invite-dialog.tsx";

/**
 * In the order of the cells in each row below; a column added here needs its cell there. The last
 * label is marked hidden, as its cells hold only a button.
 */
const columns = [
  { label: "Code" },
  { label: "Role" },
  { label: "Created" },
  { label: "Expires" },
  { label: "Actions", hidden: true },
];

async function revoke(id: string): Promise<void> {
  // The failure is caught here and shown as a toast, so the list is asked again either way. After
  // a refusal it then shows whether the code still exists.
  await rpcClient.call("invites.revoke", { id }).catch(toastError);
  void queryClient.invalidateQueries({ queryKey: queryKeys.invites });
}

export function InviteCodesSection() {
  const { label, description } = settingMeta("users.invites");
  const { data: invites } = useQuery({
    queryKey: queryKeys.invites,
    queryFn: () => rpcClient.call("invites.list", {}),
    refetchOnMount: "always",
  });
  // The key is taken out because React wants it given directly and not in a spread. What remains
  // in creating goes to the dialog as its props.
  const { key, show, ...creating } = useDialogState();
  // Stays undefined until the list has loaded, so neither the table nor "No open invite codes."
  // shows too early. The time is compared at each render: an unused code that ran out a minute ago
  // is left out, but one that runs out while the page is open stays until the next render.
  const open = invites?.filter(
    ({ usedAt, expiresAt }) => usedAt === null && expiresAt > Date.now(),
  );
  return (
    <SettingsSection
      id="users.invites"
      title={label}
      description={description}
      action={
        <Button size="sm" leadingIcon={Ticket} onClick={show}>
          Create invite code
        </Button>
      }
    >
      {open?.length === 0 && <p className="text-muted">No open invite codes.</p>}
      {open && open.length > 0 && (
        <SettingsTable label="Open invite codes" columns={columns}>
          {open.map(({ id, hint, role, createdAt, expiresAt }) => {
            // The list holds no full code, just a hint for its last group: "K7Q2" shows as
            // "••••-••••-••••-K7Q2". An invite without a hint is called a link. The same text goes
            // into the revoke button's label, to tell the rows' buttons apart for screen readers.
            const code = hint === null ? "Invite link" : `••••-••••-••••-${hint}`;
            return (
              <SettingsTableRow key={id}>
                <SettingsTableCell className="font-mono text-sm whitespace-nowrap">
                  {code}
                </SettingsTableCell>
                <SettingsTableCell>{role === "admin" ? "Admin" : "User"}</SettingsTableCell>
                <SettingsTableCell className="text-secondary">
                  {formatDate(createdAt)}
                </SettingsTableCell>
                <SettingsTableCell className="text-secondary">
                  {formatRelativeTime(expiresAt)}
                </SettingsTableCell>
                <SettingsTableCell className="text-right">
                  <Button
                    size="sm"
                    variant="ghost"
                    aria-label={`Revoke ${code}`}
                    onClick={() => revoke(id)}
                  >
                    Revoke
                  </Button>
                </SettingsTableCell>
              </SettingsTableRow>
            );
          })}
        </SettingsTable>
      )}
      <InviteDialog key={key} {...creating} />
    </SettingsSection>
  );
}
