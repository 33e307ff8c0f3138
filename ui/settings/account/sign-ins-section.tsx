/*
 * Lists the account's sign-ins in a table and lets those other than the current one be revoked.
 * `useAccountList` supplies both the data and `change`, which runs the revoke call, tells of a
 * failure in a toast and then fetches the list again. A row therefore goes away by the server's
 * answer, not by a local edit.
 */
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { formatDate, formatRelativeTime } from "../../client/time-format.ts";
import { Badge } from "../../kit/badge.tsx";
import { Button } from "../../kit/button.tsx";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SettingsTable, SettingsTableCell, SettingsTableRow } from "../settings-table.tsx";
import { clientLabel } from "./client-label.ts";
import { useAccountList } from "./use-account-list.ts";

/**
 * In the order of the cells in each row below, so the two must change together.
 */
const columns = [
  { label: "Device" },
  { label: "IP address" },
  { label: "Created" },
  { label: "Last seen" },
  { label: "Actions", hidden: true },
];

export function SignInsSection() {
  const { label: title, description } = settingMeta("account.sessions");
  // `data` is undefined until the first answer arrives; the default then gives a table without
  // rows.
  const { data: signIns = [], change } = useAccountList(queryKeys.authSessions, () =>
    rpcClient.call("account.sessions", {}),
  );
  // The full user agent is in the title of the first cell, behind the short label. An `ip` that is
  // an empty string shows a dash too, which `??` would not do. The current sign-in has a badge and
  // no Revoke button, so this table offers no way to end the session it is shown in.
  return (
    <SettingsSection id="account.sessions" title={title} description={description}>
      <SettingsTable label={title} columns={columns}>
        {signIns.map((signIn) => {
          // Used twice: as the visible text and in the accessible name of the button, where a bare
          // "Revoke" wouldn't say which row it acts on.
          const label = clientLabel(signIn.clientKind, signIn.userAgent);
          return (
            <SettingsTableRow key={signIn.id}>
              <SettingsTableCell title={signIn.userAgent}>
                <span className="flex items-center gap-2">
                  {label}
                  {signIn.current && <Badge>Current</Badge>}
                </span>
              </SettingsTableCell>
              <SettingsTableCell className="text-secondary tabular-nums">
                {signIn.ip || "—"}
              </SettingsTableCell>
              <SettingsTableCell className="text-secondary">
                {formatDate(signIn.createdAt)}
              </SettingsTableCell>
              <SettingsTableCell className="text-secondary">
                {formatRelativeTime(signIn.lastSeenAt)}
              </SettingsTableCell>
              <SettingsTableCell className="text-right">
                {!signIn.current && (
                  <Button
                    size="sm"
                    variant="ghost"
                    aria-label={`Revoke ${label} session`}
                    onClick={() =>
                      change(() => rpcClient.call("account.revokeSession", { id: signIn.id }))
                    }
                  >
                    Revoke
                  </Button>
                )}
              </SettingsTableCell>
            </SettingsTableRow>
          );
        })}
      </SettingsTable>
    </SettingsSection>
  );
}
