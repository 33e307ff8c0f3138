/*
 * Lists the outside accounts linked to this one and offers a button for each provider that can
 * still be linked. One query supplies both lists as connected and available; linking ends in a
 * refetch, while disconnecting goes through change. An error can come from the URL at first render
 * or from a failed attempt to connect, and both share one state and one alert. In the desktop app
 * the list also reloads when the window regains focus, and BrowserHint offers the same page in a
 * browser.
 */
import type { IdentitySummary } from "@velmora/protocol/ws-auth";
import { useEffect, useState } from "react";
import { linkIdentityProvider } from "../../client/auth-flows.ts";
import { describeError } from "../../client/describe-error.ts";
import { openExternal } from "../../client/open-external.ts";
import { desktopBridge } from "../../client/platform.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { clearSignInQuery, signInErrorFromUrl } from "../../client/sign-in-errors.ts";
import { formatRelativeTime } from "../../client/time-format.ts";
import { useDesktopConnection } from "../../client/use-desktop-connection.ts";
import { Button } from "../../kit/button.tsx";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SettingsTable, SettingsTableCell, SettingsTableRow } from "../settings-table.tsx";
import { useAccountList } from "./use-account-list.ts";

/**
 * IdentityRow renders its cells in this order, so a change here needs the same change there.
 */
const columns = [
  { label: "Provider" },
  { label: "Signed in as" },
  { label: "Last used" },
  { label: "Actions", hidden: true },
];

/** Accounts elsewhere that sign the person in here. */
export function IdentitiesSection() {
  const { label: title, description } = settingMeta("account.identities");
  const { data, change, refetch } = useAccountList(queryKeys.identities, () =>
    rpcClient.call("account.identities", {}),
  );
  // The function itself is passed, not its result, so React calls it on the first render only and
  // later renders leave the URL alone.
  const [error, setError] = useState(signInErrorFromUrl);
  // Holds the id of the provider being linked, or null. That button shows as loading and the
  // others are disabled, so one attempt runs at a time.
  const [connecting, setConnecting] = useState<string | null>(null);

  // Effects run after the first render, by which time the state above has already read the error
  // from the URL. Clearing it during render, ahead of that state, would lose the message.
  useEffect(clearSignInQuery, []);
  useEffect(() => {
    // In a plain browser no listener is added.
    if (!desktopBridge) return;
    // The provider's sign-in runs in a window of its own.
    const reload = () => void refetch();
    // Focus returning here is the sign that the other window may have finished, so the list is
    // read again. The cleanup passes the same function, as removeEventListener needs it to find
    // the listener.
    window.addEventListener("focus", reload);
    return () => window.removeEventListener("focus", reload);
  }, [refetch]);

  // Hides the whole section while the list loads and when there is neither a linked account nor a
  // provider to link. It has to stay below the hooks, which React needs to run in the same order
  // on each render.
  if (!data || data.connected.length + data.available.length === 0) return null;

  const connect = async (provider: { id: string; name: string }) => {
    // Drops the message of an earlier attempt, or the one from the URL, before a new one starts.
    setError(undefined);
    setConnecting(provider.id);
    try {
      await linkIdentityProvider(provider);
    } catch (failure) {
      // The failure ends here as text for the alert, so the steps below run after a failed attempt
      // too.
      setError(describeError(failure).message);
    }
    setConnecting(null);
    // Reads the list after success and failure alike; a provider that was linked can then move
    // from available to connected.
    await refetch();
  };

  return (
    <SettingsSection id="account.identities" title={title} description={description}>
      {data.connected.length > 0 && (
        <SettingsTable label={title} columns={columns}>
          {data.connected.map((identity) => (
            <IdentityRow
              key={identity.id}
              identity={identity}
              onDisconnect={() =>
                change(() => rpcClient.call("account.removeIdentity", { id: identity.id }))
              }
            />
          ))}
        </SettingsTable>
      )}
      {data.available.length > 0 && (
        <div className="flex flex-wrap gap-2">
          {data.available.map((provider) => (
            <Button
              key={provider.id}
              loading={connecting === provider.id}
              disabled={connecting !== null && connecting !== provider.id}
              onClick={() => connect(provider)}
            >
              Connect {provider.name}
            </Button>
          ))}
        </div>
      )}
      {data.available.length > 0 && <BrowserHint />}
      {error && (
        <p role="alert" className="text-sm text-danger-text">
          {error}
        </p>
      )}
    </SettingsSection>
  );
}

function BrowserHint() {
  const { data: connection } = useDesktopConnection();
  // Shows only for a desktop connection in "server" mode with a known URL, since the link below is
  // built from it. While the connection is still loading, it shows nothing.
  if (connection?.mode !== "server" || !connection.serverUrl) return null;
  // The part after the # names this settings page and this section's row, so the browser is
  // pointed at the same place.
  const page = `${connection.serverUrl}/#/?settings=account&row=account.identities`;
  return (
    <div className="flex flex-wrap items-center gap-3 text-sm text-muted">
      <p className="min-w-60 flex-1">
        Some providers, such as Google, refuse app windows. For those, open this page in your
        browser and sign in there with your password: Continue with would make a new account.
      </p>
      <Button size="sm" onClick={() => openExternal(page)}>
        Open in browser
      </Button>
    </div>
  );
}

interface IdentityRowProps {
  identity: IdentitySummary;
  /**
   * Returns the promise of the change, which is handed on to the ConfirmDialog as its onConfirm.
   */
  onDisconnect: () => Promise<void>;
}

function IdentityRow({ identity, onDisconnect }: IdentityRowProps) {
  const { provider, label, lastUsedAt } = identity;
  // Each row keeps its own open state, so the dialog names the provider whose button was pressed.
  // That button only opens it; the account is removed on confirming.
  const [open, setOpen] = useState(false);
  return (
    <SettingsTableRow>
      <SettingsTableCell>{provider}</SettingsTableCell>
      <SettingsTableCell className="text-secondary">{label}</SettingsTableCell>
      <SettingsTableCell className="text-secondary">
        {lastUsedAt ? formatRelativeTime(lastUsedAt) : "Never"}
      </SettingsTableCell>
      <SettingsTableCell className="text-right">
        <Button
          size="sm"
          variant="ghost"
          aria-label={`Disconnect ${provider}`}
          onClick={() => setOpen(true)}
        >
          Disconnect
        </Button>
        <ConfirmDialog
          open={open}
          onOpenChange={setOpen}
          title={`Disconnect ${provider}?`}
          description="It no longer signs you in to this account."
          confirmLabel="Disconnect"
          onConfirm={onDisconnect}
        />
      </SettingsTableCell>
    </SettingsTableRow>
  );
}
