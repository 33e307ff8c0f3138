/*
 * Shows the GitHub connection and, once there is one, the codespaces that depend on it.
 * `useGitHubStatus` decides what appears: nothing in the frame until a status arrives, then either
 * the connected account or the way to connect. The client id field depends on the account's role
 * instead, so an admin can set it before anything is connected.
 */
import { useAccount } from "../client/account-queries.ts";
import { disconnectGitHub, useGitHubStatus } from "../client/github-queries.ts";
import { useActionError } from "../client/use-action-error.ts";
import { useDialogState } from "../client/use-dialog-state.ts";
import { Button } from "../kit/button.tsx";
import { ConfirmDialog } from "../kit/confirm-dialog.tsx";
import { GitHubConnection } from "../kit/github-connection.tsx";
import { CodespacesSection } from "./cloud/codespaces-section.tsx";
import { settingMeta } from "./setting-meta.ts";
import { SettingsSection } from "./settings-section.tsx";
import { TextSetting } from "./text-setting.tsx";
import { useServerSetting } from "./use-server-setting.ts";

/** The person's GitHub account, and the machines on GitHub that sessions can run on. */
export function CloudSettings() {
  const { data: status } = useGitHubStatus();
  // While the account is still loading the role is undefined, so this is false and the admin field
  // appears only once the role is known.
  const isAdmin = useAccount().account?.role === "admin";
  const { label, description } = settingMeta("cloud.github");
  return (
    <>
      <SettingsSection id="cloud.github" title={label} description={description}>
        {status && (
          <div className="framed-row px-3.5 py-3">
            {status.connected ? <Connected login={status.login ?? ""} /> : <GitHubConnection />}
          </div>
        )}
        {isAdmin && <ClientIdSetting />}
      </SettingsSection>
      {status?.connected && <CodespacesSection />}
    </>
  );
}

/**
 * Disconnecting takes two steps: the button only opens the dialog, and `disconnectGitHub` runs
 * from its confirmation.
 */
function Connected({ login }: { login: string }) {
  const { open, show, onOpenChange } = useDialogState();
  // Passing the call through `run` hands its failure to the shared error handling, which is asked
  // for a toast because this row has no place for an error text.
  const { run } = useActionError({ toast: true });
  return (
    <div className="flex flex-wrap items-center gap-4">
      <div className="min-w-56 flex-1">
        <p className="font-name">Connected as @{login}</p>
        <p className="text-sm text-muted">Your codespaces and their folders use this account.</p>
      </div>
      <Button onClick={show}>Disconnect</Button>
      <ConfirmDialog
        open={open}
        onOpenChange={onOpenChange}
        title="Disconnect GitHub?"
        description="Velmora forgets the token. Your codespaces keep running on GitHub until their idle timeout, and their folders can’t be used until you connect again."
        confirmLabel="Disconnect"
        onConfirm={() => run(disconnectGitHub)}
      />
    </div>
  );
}

function ClientIdSetting() {
  const setting = useServerSetting<string>(["cloud", "github", "clientId"]);
  // Surrounding spaces are dropped before saving, so "  abc " is stored as "abc". Text of nothing
  // but spaces clears the setting instead of storing an empty id.
  const save = (text: string) => (text.trim() ? setting.set(text.trim()) : setting.clear());
  return (
    <TextSetting
      id="cloud.github.clientId"
      setting={setting}
      onSave={save}
      input={{ placeholder: "Client id", spellCheck: false, className: "font-mono text-sm" }}
    />
  );
}
