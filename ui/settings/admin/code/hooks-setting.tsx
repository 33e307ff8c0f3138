/*
 * Lets hooks be edited as raw JSON, with a check on each render. The shown text is the local edit
 * or, without one, the saved value; the check's result drives the error, the notes and whether
 * saving is possible. Saving sends the parsed config, not the text.
 */
import type { HooksConfig } from "@velmora/protocol/settings";
import { useState } from "react";
import { Button } from "../../../kit/button.tsx";
import { TextArea } from "../../../kit/text-area.tsx";
import { SettingRow } from "../../setting-row.tsx";
import { useServerSetting } from "../../use-server-setting.ts";
import { checkHooks } from "./hooks-check.ts";

/** Edited as the JSON that the settings file holds, so that hooks can be copied from elsewhere. */
export function HooksSetting() {
  const setting = useServerSetting<HooksConfig>(["hooks"]);
  // Formatted with two spaces, so saved hooks may look different from what was typed.
  const saved = JSON.stringify(setting.value ?? {}, null, 2);
  // Null means no edit, so the field follows the saved value. An empty string is an edit and must
  // not be taken for null.
  const [edit, setEdit] = useState<string | null>(null);
  const text = edit ?? saved;
  const isEdited = text !== saved;
  const check = checkHooks(text);
  // Only edited text shows a check error; the row's own setting error can still appear.
  const error = isEdited && "error" in check ? check.error : undefined;

  const save = async () => {
    // The edit is dropped only once the setting accepted the config. After a failed save the text
    // stays in the field.
    if ("config" in check && (await setting.set(check.config))) setEdit(null);
  };

  return (
    <SettingRow id="hooks" setting={setting} error={error ?? setting.error} stacked>
      {(label) => (
        <div className="flex flex-col gap-2">
          <TextArea
            {...label}
            rows={8}
            spellCheck={false}
            invalid={error !== undefined}
            value={text}
            onChange={(event) => setEdit(event.target.value)}
            className="w-full font-mono text-sm"
          />
          {"notes" in check &&
            check.notes.map((note) => (
              <p key={note} className="text-sm text-muted">
                {note}
              </p>
            ))}
          <div className="flex justify-end gap-2">
            {isEdited && (
              <Button size="sm" variant="ghost" onClick={() => setEdit(null)}>
                Discard
              </Button>
            )}
            <Button size="sm" disabled={!isEdited || "error" in check} onClick={save}>
              Save
            </Button>
          </div>
        </div>
      )}
    </SettingRow>
  );
}
