/*
 * Leads from choosing a kind of connector to the form for it, all in one dialog. The choice state
 * decides the title, the description and the body: the chooser first, then either the form for a
 * custom server or the one for a preset. Both forms share the same props, through which they go
 * back to the chooser or report the saved name.
 */
import { useState } from "react";
import { Dialog, DialogRoot } from "../../../kit/dialog.tsx";
import { ConnectorChooser } from "./connector-chooser.tsx";
import { emptyConnectorForm } from "./connector-form.ts";
import type { ConnectorPreset } from "./connector-presets.ts";
import { PresetConnectorForm } from "./preset-connector-form.tsx";
import { ServerConnectorForm } from "./server-connector-form.tsx";
import { useConnectorHost } from "./use-connector-host.ts";

interface ConnectorAddDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  desktop: boolean;
  taken: ReadonlySet<string>;
  onAdded: (name: string) => void;
}

/** Adds a connector for everybody. Needs a new `key` at each opening. */
export function ConnectorAddDialog(props: ConnectorAddDialogProps) {
  const { open, onOpenChange, desktop, taken, onAdded } = props;
  // Undefined shows the chooser, "custom" the empty server form, and a preset object the form for
  // that preset.
  const [choice, setChoice] = useState<ConnectorPreset | "custom">();
  const host = useConnectorHost(desktop);
  const form = {
    desktop,
    here: host.here,
    taken,
    // Swapping the form for the chooser unmounts it, so React drops the state it held.
    onBack: () => setChoice(undefined),
    // Closes the dialog before it reports the name, so that onAdded can move on to the new
    // connector.
    onSaved: (name: string) => {
      onOpenChange(false);
      onAdded(name);
    },
  };
  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        title={
          choice === undefined
            ? "Add connector"
            : choice === "custom"
              ? "Add a custom connector"
              : `Add ${choice.name}`
        }
        description={choice ? undefined : "Connect a service, or any MCP server."}
      >
        {choice === undefined ? (
          <ConnectorChooser
            programs={desktop || host.here}
            platform={host.platform}
            onChoose={setChoice}
          />
        ) : choice === "custom" ? (
          <ServerConnectorForm initial={emptyConnectorForm} {...form} />
        ) : (
          <PresetConnectorForm preset={choice} platform={host.platform} {...form} />
        )}
      </Dialog>
    </DialogRoot>
  );
}
