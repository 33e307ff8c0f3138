/*
 * Shows the denied apps, with a dialog to add one, and below them the apps that are always
 * allowed. The lists come from `settings` and changes go through `computer`, so an app appears or
 * disappears only when new settings are passed in. Both rows show the same `computer.error`,
 * whichever list the failed change came from.
 */
import type { ComputerSettings } from "@velmora/protocol/computer";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogRoot } from "../../kit/dialog.tsx";
import { RemovableList } from "../removable-list.tsx";
import { SettingRow } from "../setting-row.tsx";
import { DenyAppPicker } from "./deny-app-picker.tsx";
import type { ComputerSettingsActions } from "./use-computer-settings.ts";

interface AppListsProps {
  settings: ComputerSettings;
  computer: ComputerSettingsActions;
}

/** The apps that are never used, and those that need no question. */
export function AppLists({ settings, computer }: AppListsProps) {
  const { open, show, onOpenChange } = useDialogState();
  // Only the `local` entry is listed. It may be absent, and then counts as empty.
  const always = settings.always.local ?? [];
  // The denied row stays when it is empty because it holds the "Add app" button; the
  // always-allowed row has nothing to add and is left out.
  return (
    <>
      <SettingRow id="system.computerDenied" error={computer.error} stacked>
        <RemovableList
          items={settings.denied.map(({ id, name }) => ({ id, label: name }))}
          onRemove={computer.undeny}
          empty="No apps denied."
          monospace={false}
        />
        <Button size="sm" className="mt-2" onClick={show}>
          Add app
        </Button>
        <DialogRoot open={open} onOpenChange={onOpenChange}>
          <Dialog
            title="Deny an app"
            description="Velmora won’t ask to use it; requests for it are turned down."
            width={420}
          >
            <DenyAppPicker
              denied={settings.denied}
              onPick={(app) => {
                // The dialog closes at once, without waiting for the change to be saved. A failure
                // therefore has to show in the row behind it, not in the dialog.
                onOpenChange(false);
                void computer.deny(app);
              }}
            />
          </Dialog>
        </DialogRoot>
      </SettingRow>
      {always.length > 0 && (
        <SettingRow id="system.computerAlways" error={computer.error} stacked>
          <RemovableList
            items={always.map(({ app }) => ({ id: app.id, label: app.name }))}
            onRemove={computer.revoke}
            monospace={false}
          />
        </SettingRow>
      )}
    </>
  );
}
