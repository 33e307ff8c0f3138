/*
 * Lists the accounts whose role is still "pending", each with two answers. Approving gives the
 * account the role "user", and rejecting deletes it. Both go through userAction, which shows a
 * failure and has the users list asked again, so the row goes once the server's list no longer has
 * it as pending.
 */
import { rpcClient } from "../../../client/rpc-client.ts";
import { formatRelativeTime } from "../../../client/time-format.ts";
import { Button } from "../../../kit/button.tsx";
import { settingMeta } from "../../setting-meta.ts";
import { SettingsSection } from "../../settings-section.tsx";
import { userAction, useUsers } from "./use-users.ts";

/** People who signed up themselves, and can't sign in until an admin lets them. */
export function PendingSection() {
  const { label, description } = settingMeta("users.pending");
  const { data: users } = useUsers();
  // Filters the same query that UsersSection reads, which leaves out exactly these accounts, so an
  // approved person moves from here to there. Until the list has loaded this is undefined, and
  // neither a row nor "Nobody is waiting." shows.
  const waiting = users?.filter(({ role }) => role === "pending");
  return (
    <SettingsSection id="users.pending" title={label} description={description}>
      {waiting?.length === 0 && <p className="text-muted">Nobody is waiting.</p>}
      {waiting?.map(({ id, name, username, createdAt }) => (
        <div key={id} className="framed-row flex flex-wrap items-center gap-2 px-3.5 py-2.5">
          <div className="min-w-40 flex-1 wrap-anywhere">
            {name} <span className="text-muted">· {username}</span>
            <p className="text-sm text-muted">Signed up {formatRelativeTime(createdAt)}</p>
          </div>
          <Button
            size="sm"
            aria-label={`Reject ${name}`}
            onClick={() => userAction(() => rpcClient.call("users.delete", { id }))}
          >
            Reject
          </Button>
          <Button
            size="sm"
            variant="primary"
            aria-label={`Approve ${name}`}
            onClick={() => userAction(() => rpcClient.call("users.update", { id, role: "user" }))}
          >
            Approve
          </Button>
        </div>
      ))}
    </SettingsSection>
  );
}
