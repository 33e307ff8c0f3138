/*
 * Draws the host's settings for guests as switches and cap fields. The component keeps no state:
 * what it shows comes from `settings`, and a change leaves through `onChange` as a patch with a
 * single key. The two cap fields exist only while models are shared, and the auto mode switch only
 * where `guestActions` has a value.
 */
import type { CoopSettings, CoopSettingsPatch } from "@velmora/protocol/coop";
import { CoopSection } from "../coop-headings.tsx";
import { CoopSwitchRow } from "../coop-switch-row.tsx";
import { CoopCapField } from "./coop-cap-field.tsx";

export interface CoopGuestSettingsProps {
  settings: CoopSettings;
  /** Gets only what changed. */
  onChange: (changes: CoopSettingsPatch) => void;
}

/**
 * Sending one key at a time keeps the other settings, which may be out of date here, out of the
 * patch. Switching model sharing off sends `{ shareModels: false }` and doesn't mention the caps.
 * An emptied cap field sends its key with null, as in `{ sharedRequestsPerDay: null }`, which
 * means no cap and must not be mistaken for a key that is absent.
 */
export function CoopGuestSettings({ settings, onChange }: CoopGuestSettingsProps) {
  // The switch shows the opposite of this: "ask" is off and another value is on. Flipping it
  // writes "auto" or "ask".
  const asks = settings.guestActions === "ask";
  return (
    <CoopSection label="Settings">
      <div className="flex flex-col gap-3">
        <CoopSwitchRow
          label="Guests can use my models"
          checked={settings.shareModels}
          onChange={(shareModels) => onChange({ shareModels })}
        >
          {settings.shareModels && (
            <div className="mt-1.5 flex flex-col gap-1.5">
              <CoopCapField
                integer
                label="Requests a day per guest"
                before="Up to"
                after="requests a day each"
                value={settings.sharedRequestsPerDay}
                onChange={(sharedRequestsPerDay) => onChange({ sharedRequestsPerDay })}
              />
              <CoopCapField
                label="Dollars a day per guest"
                before="Up to $"
                after="a day each"
                value={settings.sharedSpendPerDayUsd}
                onChange={(sharedSpendPerDayUsd) => onChange({ sharedSpendPerDayUsd })}
              />
              <p className="text-muted text-sm">Leave a field empty for no cap.</p>
            </div>
          )}
        </CoopSwitchRow>
        {settings.guestActions && (
          <CoopSwitchRow
            label="Auto mode checks guests’ actions"
            description={
              asks
                ? "Off: you approve each command a guest’s turn runs."
                : "Their ordinary work runs. You’re asked when it isn’t sure, and for anything outside the folder, your connectors or risky commands."
            }
            checked={!asks}
            onChange={(on) => onChange({ guestActions: on ? "auto" : "ask" })}
          />
        )}
        <CoopSwitchRow
          label="Guests keep a copy when co-op ends"
          checked={settings.guestsKeepCopy}
          onChange={(guestsKeepCopy) => onChange({ guestsKeepCopy })}
        />
        <CoopSwitchRow
          label="Guests’ own models read what the session reads"
          description="A guest who answers with their own model sends it the conversation and the files Velmora reads here."
          checked={settings.allowGuestModels}
          onChange={(allowGuestModels) => onChange({ allowGuestModels })}
        />
      </div>
    </CoopSection>
  );
}
