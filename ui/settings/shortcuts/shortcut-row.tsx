/*
 * Draws one changeable shortcut: its label, its present keys and the buttons to change, turn off
 * or reset it. While recording, the recorder takes the place of keys and buttons. The row keeps no
 * state; what it offers follows from the binding and the changed flag.
 */
import type { Shortcut } from "@velmora/protocol/shortcuts";
import { useId } from "react";
import { Button } from "../../kit/button.tsx";
import { BindingKeycaps } from "./keycaps.tsx";
import { ShortcutRecorder } from "./shortcut-recorder.tsx";

export interface ShortcutRowProps {
  info: Shortcut;
  /** Null when it is turned off. */
  binding: string | null;
  /**
   * Decides together with the binding what is offered. Unchanged with keys: Change and Turn off.
   * Changed to other keys: also Reset, and the default is shown beneath the label. Changed to off:
   * Change and Reset, without the default line.
   */
  changed: boolean;
  recording: boolean;
  /**
   * Shown whether or not the row is recording, so a refused combination is explained while the
   * recorder waits for another. The alert role has it read out when it appears.
   */
  error?: string;
  onRecord: () => void;
  /**
   * Called for each combination the recorder recognizes, accepted or not. The row goes on
   * recording until the parent clears the recording flag.
   */
  onPress: (binding: string) => void;
  onCancel: () => void;
  onTurnOff: () => void;
  onReset: () => void;
}

export function ShortcutRow({
  info,
  binding,
  changed,
  recording,
  error,
  onRecord,
  onPress,
  onCancel,
  onTurnOff,
  onReset,
}: ShortcutRowProps) {
  // Names the group after the shortcut. The buttons also carry the label in their own names, as
  // "Change" alone would sound the same in each row.
  const labelId = useId();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a row of a list of settings is no fieldset
    <div
      role="group"
      aria-labelledby={labelId}
      className="framed-row flex min-h-12 flex-wrap items-center gap-x-4 gap-y-2 px-3.5 py-2"
    >
      <div className="min-w-40 flex-1">
        <p id={labelId}>{info.label}</p>
        {changed && binding !== null && (
          <p className="mt-0.5 flex items-center gap-1.5 text-sm text-muted">
            Default: <BindingKeycaps binding={info.binding} />
          </p>
        )}
        {error && (
          <p role="alert" className="mt-0.5 text-sm text-danger-text">
            {error}
          </p>
        )}
      </div>
      {recording ? (
        <ShortcutRecorder onPress={onPress} onCancel={onCancel} />
      ) : (
        <div className="flex flex-wrap items-center gap-1">
          <span className="mr-2">
            <BindingKeycaps binding={binding} />
          </span>
          <Button
            size="sm"
            variant="ghost"
            aria-label={`Change the shortcut for ${info.label}`}
            onClick={onRecord}
          >
            Change
          </Button>
          {binding !== null && (
            <Button
              size="sm"
              variant="ghost"
              aria-label={`Turn off the shortcut for ${info.label}`}
              onClick={onTurnOff}
            >
              Turn off
            </Button>
          )}
          {changed && (
            <Button
              size="sm"
              variant="ghost"
              aria-label={`Reset the shortcut for ${info.label}`}
              onClick={onReset}
            >
              Reset
            </Button>
          )}
        </div>
      )}
    </div>
  );
}
