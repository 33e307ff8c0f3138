/*
 * Offers one button for each preset, in the order of CONNECTOR_PRESETS, and a last one for a
 * custom server. Each click hands its choice straight to the parent; nothing is kept here.
 */
import { PickerChoice } from "../providers/picker-choice.tsx";
import { connectorIcon } from "./connector-icon.tsx";
import {
  CONNECTOR_PRESETS,
  type ConnectorPreset,
  presetUnavailableReason,
} from "./connector-presets.ts";

interface ConnectorChooserProps {
  /** Whether programs can run on a computer of the person's. */
  programs: boolean;
  platform: string | undefined;
  /**
   * Gets the whole preset, not its id. Custom is never marked unavailable, whereas presets depend
   * on programs and platform.
   */
  onChoose: (choice: ConnectorPreset | "custom") => void;
}

export function ConnectorChooser({ programs, platform, onChoose }: ConnectorChooserProps) {
  return (
    <div className="flex flex-col">
      {CONNECTOR_PRESETS.map((preset) => (
        <PickerChoice
          key={preset.id}
          icon={connectorIcon(preset.id)}
          label={preset.name}
          description={preset.description}
          unavailable={presetUnavailableReason(preset, programs, platform)}
          onClick={() => onChoose(preset)}
        />
      ))}
      <PickerChoice
        icon={connectorIcon()}
        label="Custom"
        description="Any MCP server, by its URL or the command that starts it."
        onClick={() => onChoose("custom")}
      />
    </div>
  );
}
