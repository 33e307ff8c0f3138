/*
 * Walks a person through adding a connector in one dialog: pick a service, then fill in its form.
 * A single state, the choice, drives title and body: unset shows the chooser, "custom" the blank
 * form, a preset that preset's form. Going back clears the choice, which unmounts the form and
 * drops what was typed there.
 */
import { useState } from "react";
import { desktopBridge } from "../../../client/platform.ts";
import { Dialog } from "../../../kit/dialog.tsx";
import { ConnectorChooser } from "./connector-chooser.tsx";
import type { ConnectorPreset } from "./connector-presets.ts";
import { ConnectorForm } from "./personal-connector-form.tsx";
import { PresetConnectorForm } from "./preset-connector-form.tsx";

interface PersonalConnectorAddDialogProps {
  /** This computer can lend connectors to the server. */
  here: boolean;
  taken: ReadonlySet<string>;
  onDone: () => void;
}

/** Adds a connector that only the person uses. Needs a new `key` at each opening. */
export function PersonalConnectorAddDialog(props: PersonalConnectorAddDialogProps) {
  const { here, taken, onDone } = props;
  const [choice, setChoice] = useState<ConnectorPreset | "custom">();
  // Undefined unless this computer can lend, so a chooser or preset form in a plain browser gets
  // no platform to work with.
  const platform = here ? desktopBridge?.platform : undefined;
  const onBack = () => setChoice(undefined);
  return (
    <Dialog
      title={
        choice === undefined
          ? "Add your connector"
          : choice === "custom"
            ? "Add your own custom connector"
            : `Add ${choice.name}`
      }
      description={choice ? undefined : "Connect a service, or any MCP server, with your own keys."}
    >
      {choice === undefined ? (
        <ConnectorChooser programs={here} platform={platform} onChoose={setChoice} />
      ) : choice === "custom" ? (
        <ConnectorForm {...{ here, taken, onBack, onDone }} />
      ) : (
        <PresetConnectorForm
          personal
          preset={choice}
          desktop={false}
          {...{ here, platform, taken, onBack }}
          onSaved={onDone}
        />
      )}
    </Dialog>
  );
}
