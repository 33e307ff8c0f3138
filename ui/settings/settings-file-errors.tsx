/*
 * Turns the errors of a settings snapshot into one warning, with a sentence for each that names
 * the file and gives the reason.
 */
import type { SettingsLayer } from "@velmora/protocol/settings";
import type { SettingsSnapshot } from "@velmora/protocol/workspaces";
import { Notice } from "../kit/notice.tsx";

/**
 * The Record type makes the compiler demand a name for every layer. Each name opens a sentence,
 * hence the capitals.
 */
export const SETTINGS_LAYER_NAMES: Record<SettingsLayer, string> = {
  global: "The settings file",
  project: "This project’s .velmora/settings.json",
  local: "This project’s .velmora/settings.local.json",
};

/** Tells which settings files can't be read, and why: until they are mended, defaults hold. */
export function SettingsFileErrors({ errors }: { errors: SettingsSnapshot["errors"] }) {
  if (errors.length === 0) return null;
  // Paragraphs are keyed by layer, so errors should hold at most one entry per layer.
  return (
    <Notice tone="warning" role="alert" className="mb-5">
      {errors.map(({ layer, message }) => (
        <p key={layer}>
          {`${SETTINGS_LAYER_NAMES[layer]} has settings that don’t apply until it is fixed: ${message}`}
        </p>
      ))}
    </Notice>
  );
}
