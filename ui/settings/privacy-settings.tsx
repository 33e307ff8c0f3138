/*
 * Lays out two groups of privacy settings: history choices kept as preferences, and rows that act
 * on the stored data. The history controls read and write through usePrefSetting, so they hold no
 * state of their own. The export and delete rows have no stored value; they keep only the state of
 * a running request or an open dialog.
 */
import { Download } from "lucide-react";
import { useState } from "react";
import { saveBlob } from "../client/blob-url.ts";
import { rpcClient } from "../client/rpc-client.ts";
import { useActionError } from "../client/use-action-error.ts";
import { useDialogState } from "../client/use-dialog-state.ts";
import { Button } from "../kit/button.tsx";
import { Select } from "../kit/select.tsx";
import { SelectSetting } from "./choice-setting.tsx";
import { DeleteConversationsDialog } from "./delete-conversations-dialog.tsx";
import { SettingRow } from "./setting-row.tsx";
import { SettingsSection } from "./settings-section.tsx";
import { usePrefSetting } from "./use-pref-setting.ts";

/**
 * Values are strings because the select compares them as such. RetentionSetting turns them back on
 * a choice: "30" is stored as the number 30, "forever" as null.
 */
export const RETENTION_OPTIONS = [
  { value: "forever", label: "Keep everything" },
  { value: "30", label: "30 days" },
  { value: "90", label: "90 days" },
  { value: "365", label: "365 days" },
] as const;

/**
 * The values have to match the type given to usePrefSetting below, and "private" is also what is
 * passed as the unset value.
 */
export const TEMPORARY_CHAT_OPTIONS = [
  { value: "private", label: "Don’t save (default)" },
  { value: "fresh", label: "Start fresh: also ignore memory and personal instructions" },
] as const;

export function PrivacySettings() {
  return (
    <>
      <SettingsSection title="History">
        <RetentionSetting />
        <SelectSetting
          id="privacy.temporaryChats"
          setting={usePrefSetting<"private" | "fresh">(["privacy", "temporaryChats"])}
          unset="private"
          options={TEMPORARY_CHAT_OPTIONS}
        />
      </SettingsSection>
      <SettingsSection title="Your data">
        <ExportRow />
        <DeleteRow />
      </SettingsSection>
    </>
  );
}

function RetentionSetting() {
  const setting = usePrefSetting<number | null>(["privacy", "historyRetentionDays"]);
  // Null, undefined and 0 all fall to "forever"; 90 becomes "90" and so matches an option.
  const stored = setting.value ? String(setting.value) : "forever";
  // A stored number need not be one of the options. With 45 stored, no option matches, so "45
  // days" is appended and the select can still show the current value.
  const isListed = RETENTION_OPTIONS.some(({ value }) => value === stored);
  return (
    <SettingRow id="privacy.retention" setting={setting}>
      {(label) => (
        <Select
          {...label}
          variant="field"
          options={[
            ...RETENTION_OPTIONS,
            ...(isListed ? [] : [{ value: stored, label: `${stored} days` }]),
          ]}
          value={stored}
          onValueChange={(days) => setting.set(days === "forever" ? null : Number(days))}
        />
      )}
    </SettingRow>
  );
}

function ExportRow() {
  const { error, run } = useActionError();
  const [running, setRunning] = useState(false);
  const exportAll = async () => {
    setRunning(true);
    // Both the server's export and the saving of its blob happen inside run, so a failure of
    // either ends up in the row's error and the button stays busy until both are through.
    await run(async () => {
      const { sha256, name } = await rpcClient.call("privacy.export", {});
      await saveBlob(sha256, name);
    });
    setRunning(false);
  };
  return (
    <SettingRow id="privacy.export" error={error}>
      <Button leadingIcon={Download} loading={running} onClick={exportAll}>
        Export
      </Button>
    </SettingRow>
  );
}

function DeleteRow() {
  // A changed key makes React mount the dialog anew, which drops whatever state it held before.
  const { open, key, show, onOpenChange } = useDialogState();
  return (
    <SettingRow id="privacy.deleteConversations">
      <Button onClick={show}>Delete all…</Button>
      <DeleteConversationsDialog key={key} open={open} onOpenChange={onOpenChange} />
    </SettingRow>
  );
}
