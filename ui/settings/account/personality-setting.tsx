/*
 * Lets the person choose a personality from fixed presets and modes of their own, and add, edit or
 * delete those modes. The choice and the list of modes live in one preference, so each change
 * writes both together. Adding and editing share one dialog: edit stores the mode and opens it,
 * and save writes the result back.
 */
import {
  CUSTOM_PERSONALITY_LIMIT,
  type CustomPersonality,
  type Personality,
} from "@velmora/protocol/personality";
import { useState } from "react";
import { newId } from "../../client/new-id.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Button } from "../../kit/button.tsx";
import { Select } from "../../kit/select.tsx";
import { SettingRow } from "../setting-row.tsx";
import { usePrefSetting } from "../use-pref-setting.ts";
import { CustomModeDialog } from "./custom-mode-dialog.tsx";

const presets = [
  { value: "velmora", label: "Velmora — helpful and pragmatic" },
  { value: "technical", label: "Technical — precise and earnest" },
  { value: "relaxed", label: "Relaxed — casual, more emoji" },
];

/**
 * Stands in while the preference has no value. Deleting a mode also returns the selection to this
 * preset.
 */
const standard: Personality = { selected: "velmora", customModes: [] };
/**
 * An id of "a1" gives "custom:a1". The prefix keeps modes apart from presets, whose values have
 * none, within the one selected field.
 */
const modeValue = ({ id }: CustomPersonality) => `custom:${id}`;

export function PersonalitySetting() {
  const setting = usePrefSetting<Personality>(["personalization", "personality"]);
  const { selected, customModes } = setting.value ?? standard;
  // Undefined while a preset is selected, and the Edit and Delete buttons are then left out.
  const custom = customModes.find((mode) => modeValue(mode) === selected);
  const dialog = useDialogState();
  // Empty until the first call of edit, so the dialog isn't rendered before there is a mode to
  // give it.
  const [edited, setEdited] = useState<CustomPersonality>();

  // Takes an existing mode or a blank one with a fresh id. A blank one is not in the preference
  // until it is saved, so cancelling leaves nothing behind.
  const edit = (mode: CustomPersonality) => {
    setEdited(mode);
    dialog.show();
  };
  const without = (mode: CustomPersonality) => customModes.filter(({ id }) => id !== mode.id);
  // Replaces by id and selects the saved mode. With modes A and B, saving A gives B, A: an edited
  // mode moves to the end, and a new one is simply added there.
  const save = (mode: CustomPersonality) =>
    setting.set({ selected: modeValue(mode), customModes: [...without(mode), mode] });

  return (
    <SettingRow id="personalization.personality" setting={setting} stacked>
      {(label) => (
        <div className="flex flex-wrap items-center gap-2">
          <Select
            {...label}
            variant="field"
            options={[
              ...presets,
              ...customModes.map((mode) => ({ value: modeValue(mode), label: mode.name })),
            ]}
            value={selected}
            onValueChange={(next) => setting.set({ selected: next, customModes })}
            className="max-w-full"
          />
          <Button
            variant="ghost"
            disabled={customModes.length >= CUSTOM_PERSONALITY_LIMIT}
            onClick={() => edit({ id: newId(), name: "", instructions: "" })}
          >
            Add custom mode
          </Button>
          {custom && (
            <>
              <Button variant="ghost" onClick={() => edit(custom)}>
                Edit mode
              </Button>
              <Button
                variant="ghost"
                onClick={() =>
                  setting.set({ selected: standard.selected, customModes: without(custom) })
                }
              >
                Delete mode
              </Button>
            </>
          )}
          {edited && (
            <CustomModeDialog
              key={dialog.key}
              open={dialog.open}
              onOpenChange={dialog.onOpenChange}
              mode={edited}
              onSave={save}
            />
          )}
        </div>
      )}
    </SettingRow>
  );
}
