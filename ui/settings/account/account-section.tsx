/*
 * Shows the username and offers to set or change the password, log out here or log out everywhere.
 * Each of the two log-out rows keeps its own state and reports failures as a toast, so one failing
 * or waiting doesn't affect the other.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import { useState } from "react";
import { logOut, resetConnection } from "../../client/auth-flows.ts";
import { desktopBridge } from "../../client/platform.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Button } from "../../kit/button.tsx";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { SettingRow } from "../setting-row.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { PasswordDialog } from "./password-dialog.tsx";

export function AccountSection({ account }: { account: UserSummary }) {
  // The key goes to the dialog as its React key; whenever it changes, the dialog is mounted afresh
  // and what was typed before is gone. The button and the dialog both go by whether a password
  // exists, so the wording and the form agree.
  const password = useDialogState();
  return (
    <SettingsSection title="Account">
      <SettingRow id="account.username">
        <span className="font-mono text-sm">{account.username}</span>
      </SettingRow>
      <SettingRow id="account.password">
        <Button onClick={password.show}>
          {account.hasPassword ? "Change password" : "Set a password"}
        </Button>
        <PasswordDialog
          key={password.key}
          open={password.open}
          onOpenChange={password.onOpenChange}
          first={!account.hasPassword}
        />
      </SettingRow>
      <LogOutRow />
      <LogOutEverywhereRow />
    </SettingsSection>
  );
}

/**
 * On the desktop, logging out resets the connection as well, which is why the row explains what is
 * asked next.
 */
function LogOutRow() {
  const { run } = useActionError({ toast: true });
  const [running, setRunning] = useState(false);
  // Keeps the button loading from the click on, so it shows that leaving is under way.
  const leave = async () => {
    setRunning(true);
    // Only a failure ends the loading state. After success it stays, so the button doesn't become
    // ready again while the app is leaving the account.
    if (!(await run(desktopBridge ? resetConnection : logOut))) setRunning(false);
  };
  return (
    <SettingRow
      id="account.signOut"
      detail={
        desktopBridge && (
          <p className="text-sm text-muted">
            Then Velmora asks again whether to use a server or this computer.
          </p>
        )
      }
    >
      <Button loading={running} onClick={leave}>
        Log out
      </Button>
    </SettingRow>
  );
}

/**
 * Asks first, because the call ends the session in use too. The action's promise is handed back to
 * the dialog, and an error from the call passes through the toast handler.
 */
function LogOutEverywhereRow() {
  const { run } = useActionError({ toast: true });
  const [open, setOpen] = useState(false);
  return (
    <SettingRow id="account.logoutEverywhere">
      <Button onClick={() => setOpen(true)}>Log out everywhere</Button>
      <ConfirmDialog
        open={open}
        onOpenChange={setOpen}
        title="Log out of all devices?"
        description="Every browser and app signed in to your account is signed out, including this one."
        confirmLabel="Log out everywhere"
        onConfirm={() => run(() => rpcClient.call("account.logoutEverywhere", {}))}
      />
    </SettingRow>
  );
}
