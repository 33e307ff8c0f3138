/*
 * Lists the shortcuts for editing, in the same two groups as the dialog. A single editor serves
 * both sections and holds the bindings, the row being recorded and the last error; the rows merely
 * display that state and call back with their id.
 */
import type { Shortcut } from "@velmora/protocol/shortcuts";
import { Button } from "../kit/button.tsx";
import { SettingsSection } from "./settings-section.tsx";
import { Keycaps } from "./shortcuts/keycaps.tsx";
import { FIXED_MESSAGE_BOX_KEYS, listedShortcuts } from "./shortcuts/shortcut-lists.ts";
import { ShortcutRow } from "./shortcuts/shortcut-row.tsx";
import { useShortcutEditor } from "./shortcuts/use-shortcut-editor.ts";

export function ShortcutsSettings() {
  // Shared by all rows, so at most one of them records at a time: starting another replaces the id
  // that is recording.
  const editor = useShortcutEditor();
  // Each row compares its own id with the editor's single recording id and single error, so a
  // message shows only at the shortcut it concerns.
  const rowOf = (info: Shortcut) => (
    <ShortcutRow
      key={info.id}
      info={info}
      binding={editor.bindings[info.id]}
      changed={editor.isChanged(info.id)}
      recording={editor.recording === info.id}
      error={editor.error?.id === info.id ? editor.error.message : undefined}
      onRecord={() => editor.record(info.id)}
      onPress={(binding) => editor.press(info.id, binding)}
      onCancel={editor.cancel}
      onTurnOff={() => editor.turnOff(info.id)}
      onReset={() => editor.reset(info.id)}
    />
  );

  // "Reset all" stands in the App section but clears the changes of both. The fixed keys carry the
  // framed-row class, so they join the editable rows above them without a gap.
  return (
    <>
      <SettingsSection
        id="shortcuts.app"
        title="App"
        action={
          <Button size="sm" disabled={!editor.anyChanged} onClick={editor.resetAll}>
            Reset all
          </Button>
        }
      >
        {listedShortcuts("App").map(rowOf)}
      </SettingsSection>
      <SettingsSection
        id="shortcuts.messageBox"
        title="Message box"
        description="Send, new line, stop, / and @ always work the same, so typing keeps working."
      >
        {listedShortcuts("Message box").map(rowOf)}
        {FIXED_MESSAGE_BOX_KEYS.map(({ label, keys }) => (
          <div key={label} className="framed-row flex min-h-10 items-center gap-4 px-3.5">
            <span className="flex-1">{label}</span>
            <Keycaps keys={keys} />
          </div>
        ))}
      </SettingsSection>
    </>
  );
}
