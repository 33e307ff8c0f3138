/*
 * Edits one long text among the preferences, under personalization.velmoraMd. The hook's setting
 * supplies the saved value and the save function, and is also passed to the row around the editor.
 */
import { PERSONAL_INSTRUCTIONS_MAX } from "@velmora/protocol/prefs";
import { LongTextSetting } from "../long-text-setting.tsx";
import { SettingRow } from "../setting-row.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { usePrefSetting } from "../use-pref-setting.ts";

/**
 * Only the placeholder of the empty editor; it is not saved as a value.
 */
const example = `# How I work

- Explain a plan before large changes.
- Write commit messages in English.`;

export function OwnInstructionsSection() {
  // The value can be undefined, in which case the editor below starts from an empty string.
  const setting = usePrefSetting<string>(["personalization", "velmoraMd"]);
  return (
    <SettingsSection title="Instructions for Code and tasks">
      <SettingRow id="personalization.velmoraMd" setting={setting} stacked>
        {(label) => (
          <LongTextSetting
            label={label}
            saved={setting.value ?? ""}
            max={PERSONAL_INSTRUCTIONS_MAX}
            monospace
            placeholder={example}
            onSave={setting.set}
          />
        )}
      </SettingRow>
    </SettingsSection>
  );
}
