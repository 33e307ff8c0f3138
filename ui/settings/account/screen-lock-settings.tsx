/*
 * Shows the state of the screen lock and the actions it allows, driven by `useScreenLockStatus`.
 * Without a lock there is just a way to set one up; with one, it can be changed, turned off or
 * applied at once, and the auto-lock delay appears below. The rows keep no copy of the status:
 * after a call they show what the hook next returns.
 */
import type { AutoLockMinutes, ScreenLockStatus } from "@velmora/protocol/accounts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useScreenLockStatus } from "../../client/screen-lock.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Button } from "../../kit/button.tsx";
import { Select } from "../../kit/select.tsx";
import { settingMeta } from "../setting-meta.ts";
import { SettingRow } from "../setting-row.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { lockKindInText } from "./lock-kind.ts";
import { ScreenLockDialog } from "./screen-lock-dialog.tsx";
import { TurnOffScreenLockDialog } from "./turn-off-screen-lock-dialog.tsx";

/**
 * Values are strings for the select, and `choose` turns them back into numbers, so "0" is sent as
 * 0. A new option must be one of the protocol's `AutoLockMinutes`, as the cast there checks
 * nothing.
 */
export const AUTO_LOCK_OPTIONS = [
  { value: "0", label: "Never" },
  { value: "5", label: "After 5 minutes" },
  { value: "15", label: "After 15 minutes" },
  { value: "30", label: "After 30 minutes" },
  { value: "60", label: "After 1 hour" },
] as const;

/** Hides the app on this computer until its PIN or password is entered. */
export function ScreenLockSettings() {
  const status = useScreenLockStatus();
  const { label: title, description } = settingMeta("account.screenLock");
  // Without a status there is no section, rather than one that claims the lock is off.
  if (!status) return null;
  return (
    <SettingsSection id="account.screenLock" title={title} description={description}>
      <LockSecretRow status={status} />
      {status.enabled && <AutoLockRow status={status} />}
    </SettingsSection>
  );
}

function LockSecretRow({ status: { enabled, kind } }: { status: ScreenLockStatus }) {
  // Serves "Lock now" alone, which has no field to show a failure at; the dialogs deal with their
  // own errors.
  const { run } = useActionError({ toast: true });
  // Each dialog has its own state, whose `key` goes into its React key: when that changes, the
  // form is mounted anew with empty fields.
  const change = useDialogState();
  const turnOff = useDialogState();
  // The change dialog also does the first setup. It gets null while the lock is off, even if a
  // `kind` is reported, and so doesn't ask for a current secret. The dialog to turn it off can't
  // do without a kind and is mounted only when there is one.
  return (
    <SettingRow
      id="account.lockSecret"
      detail={
        <p className="text-sm text-secondary">
          {enabled && kind ? `On, with a ${lockKindInText(kind)}.` : "Off."}
        </p>
      }
    >
      <div className="flex flex-wrap gap-2">
        {enabled ? (
          <>
            <Button variant="ghost" onClick={turnOff.show}>
              Turn off
            </Button>
            <Button onClick={change.show}>Change</Button>
            <Button onClick={() => run(() => rpcClient.call("lock.lock", {}))}>Lock now</Button>
          </>
        ) : (
          <Button onClick={change.show}>Set up</Button>
        )}
      </div>
      <ScreenLockDialog
        key={`change-${change.key}`}
        open={change.open}
        onOpenChange={change.onOpenChange}
        currentKind={enabled ? kind : null}
      />
      {kind && (
        <TurnOffScreenLockDialog
          key={`off-${turnOff.key}`}
          open={turnOff.open}
          onOpenChange={turnOff.onOpenChange}
          kind={kind}
        />
      )}
    </SettingRow>
  );
}

function AutoLockRow({ status }: { status: ScreenLockStatus }) {
  // Without the toast option, as the error is shown in the row itself.
  const { error, run } = useActionError();
  const choose = (minutes: string) =>
    run(() => rpcClient.call("lock.setAutoLock", { minutes: Number(minutes) as AutoLockMinutes }));
  // The minutes in the status become the string of an option, 15 giving "15"; the cast only
  // satisfies the types.
  return (
    <SettingRow id="account.autoLock" error={error}>
      {(label) => (
        <Select
          {...label}
          variant="field"
          options={AUTO_LOCK_OPTIONS}
          value={String(status.autoLockMinutes) as (typeof AUTO_LOCK_OPTIONS)[number]["value"]}
          onValueChange={choose}
        />
      )}
    </SettingRow>
  );
}
