/*
 * Renders three settings for computer use as rows: two switches and a choice of mode. Each control
 * shows its value from the `status` prop and sends a change as a patch with just its own field
 * through `computer.change`. Nothing is held in local state, so a control shows a new value only
 * once a new status comes in through the props. All three rows are handed the same
 * `computer.error`, whichever control caused it.
 */
import type { ComputerStatus } from "@velmora/protocol/computer";
import { SegmentedControl } from "../../kit/segmented-control.tsx";
import { Switch } from "../../kit/switch.tsx";
import { SettingRow } from "../setting-row.tsx";
import type { ComputerSettingsActions } from "./use-computer-settings.ts";

interface ControlRowsProps {
  status: ComputerStatus;
  computer: ComputerSettingsActions;
}

/**
 * When `background` is false, the mode row gains a paragraph that says why, and the first segment
 * reads "Ask per app" instead of "Background". Its value stays `background` either way, so both
 * labels stand for the same stored mode.
 */
export function ControlRows({ status: { settings, background }, computer }: ControlRowsProps) {
  return (
    <>
      <SettingRow id="system.computerUnhide" error={computer.error}>
        {(label) => (
          <Switch
            {...label}
            checked={settings.unhideOnFinish}
            onCheckedChange={(unhideOnFinish) => computer.change({ unhideOnFinish })}
          />
        )}
      </SettingRow>
      <SettingRow id="system.computerMoveAway" error={computer.error}>
        {(label) => (
          <Switch
            {...label}
            checked={settings.moveAway}
            onCheckedChange={(moveAway) => computer.change({ moveAway })}
          />
        )}
      </SettingRow>
      <SettingRow
        id="system.computerMode"
        error={computer.error}
        detail={
          !background && (
            <p className="mt-1.5 text-sm text-muted">
              This system can’t let Velmora work in an app’s window in the background: X11 only
              takes input through the real mouse and keyboard. So you allow apps one by one on a
              card, Velmora sees only those, and it asks before it takes over your mouse and
              keyboard. Full control takes over your computer as it is, any app but your denied
              ones.
            </p>
          )
        }
        stacked
      >
        {(label) => (
          <SegmentedControl
            {...label}
            size="sm"
            items={[
              { value: "background", label: background ? "Background" : "Ask per app" },
              { value: "full", label: "Full control" },
            ]}
            value={settings.mode}
            onValueChange={(mode) => computer.change({ mode })}
          />
        )}
      </SettingRow>
    </>
  );
}
