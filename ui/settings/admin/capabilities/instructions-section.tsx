/*
 * Edits one long text that is kept under a single server setting. The row supplies the label, the
 * text field supplies editing and the length limit, and both work on the same setting object, so
 * the row and the field follow one value.
 */
import { ORGANIZATION_INSTRUCTIONS_MAX } from "@velmora/protocol/settings";
import { LongTextSetting } from "../../long-text-setting.tsx";
import { SettingRow } from "../../setting-row.tsx";
import { SettingsSection } from "../../settings-section.tsx";
import { useServerSetting } from "../../use-server-setting.ts";

/** What every conversation of every account is told first. */
export function InstructionsSection() {
  // Until a value exists, the field gets an empty string, as it expects text and not undefined.
  const setting = useServerSetting<string>(["prompts", "organizationInstructions"]);
  return (
    <SettingsSection title="Instructions">
      <SettingRow id="prompts.organizationInstructions" setting={setting} stacked>
        {(label) => (
          <LongTextSetting
            label={label}
            saved={setting.value ?? ""}
            max={ORGANIZATION_INSTRUCTIONS_MAX}
            placeholder="For example: We are Acme Gardens, a nursery in Leeds. Answer in British English and give prices in pounds."
            onSave={setting.set}
          />
        )}
      </SettingRow>
    </SettingsSection>
  );
}
