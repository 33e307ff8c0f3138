/*
 * Lists the shares given to others and lets each be ended or, once ended, taken off the list. The
 * data comes from useShares, which reads it again every five seconds; after an action the rows
 * mark that query as stale, so the list catches up without waiting for the next round. A row holds
 * only whether its confirmation is open.
 */
import type { ProviderShare } from "@velmora/protocol/models";
import { X } from "lucide-react";
import { useState } from "react";
import { pluralCount } from "../../../../client/plural-count.ts";
import { queryClient } from "../../../../client/query-client.ts";
import { queryKeys } from "../../../../client/query-keys.ts";
import { rpcClient } from "../../../../client/rpc-client.ts";
import { useActionError } from "../../../../client/use-action-error.ts";
import { Badge } from "../../../../kit/badge.tsx";
import { Button } from "../../../../kit/button.tsx";
import { classNames } from "../../../../kit/class-names.ts";
import { ConfirmDialog } from "../../../../kit/confirm-dialog.tsx";
import { IconButton } from "../../../../kit/icon-button.tsx";
import { SETTING_LIST_ROW_CLASS } from "../../../../kit/icon-tile.tsx";
import { SettingsSection } from "../../../settings-section.tsx";
import { shareTermsText } from "./share-terms-text.ts";
import { useShares } from "./use-shares.ts";

const states = { pending: "Waiting for the code", active: "Active", ended: "Ended" };

/** The providers that people with another Velmora use through this one. */
export function SharesList() {
  const { data: shares = [] } = useShares();
  // Also the case while the first answer is on its way, so the section appears only once there is
  // something in it.
  if (shares.length === 0) return null;
  return (
    <SettingsSection
      title="Shared with others"
      description="Providers you shared with another Velmora. Their requests run here with your key; ending a share cuts them off at once."
    >
      {shares.map((share) => (
        <ShareRow key={share.id} share={share} />
      ))}
    </SettingsSection>
  );
}

/**
 * Returns the promise of the refetch, so that callers can wait until the list is up to date.
 */
const readAgain = () => queryClient.invalidateQueries({ queryKey: queryKeys.shares });

/**
 * Offers one action by state: a pending or active share can be ended, after a confirmation, and an
 * ended one can be removed from the list right away.
 */
function ShareRow({ share }: { share: ProviderShare }) {
  const { id, label, state, online } = share;
  const [ending, setEnding] = useState(false);
  const { run } = useActionError({ toast: true });
  // Waits for the list as well as for the call, so the action isn't over before the row's new
  // state has been read.
  const end = () =>
    run(async () => {
      await rpcClient.call("shares.revoke", { id });
      await readAgain();
    });
  // The row stays when this fails, which says enough.
  const forget = () => rpcClient.call("shares.forget", { id }).then(readAgain, readAgain);

  return (
    <div className={SETTING_LIST_ROW_CLASS}>
      <div className={classNames("min-w-0 flex-1", state === "ended" && "opacity-60")}>
        <div className="flex min-w-0 flex-wrap items-center gap-2">
          <span className="truncate font-name">{label}</span>
          <Badge>{states[state]}</Badge>
          {state === "active" && online && <Badge tone="success">Connected</Badge>}
        </div>
        <p className="text-sm wrap-anywhere text-muted">{detailsOf(share)}</p>
      </div>
      {state === "ended" ? (
        <IconButton icon={X} label={`Remove ${label} from the list`} onClick={forget} />
      ) : (
        <Button
          size="sm"
          aria-label={`End the share with ${label}`}
          onClick={() => setEnding(true)}
        >
          End
        </Button>
      )}
      <ConfirmDialog
        open={ending}
        onOpenChange={setEnding}
        title={`End the share with ${label}?`}
        description="They lose access at once, also to requests that are running. To share again, make a new code."
        confirmLabel="End share"
        onConfirm={end}
      />
    </div>
  );
}

/**
 * Builds the row's second line and drops the parts that are empty. Null models means all of them,
 * an ended share gives its reason instead of its terms, and a count of 0 requests becomes false
 * and is filtered out.
 */
const detailsOf = (share: ProviderShare) =>
  [
    share.providerName,
    share.models ? pluralCount(share.models.length, "model") : "all models",
    share.state === "ended" ? share.endedReason : shareTermsText(share),
    share.requests > 0 && pluralCount(share.requests, "request"),
  ]
    .filter(Boolean)
    .join(" · ");
