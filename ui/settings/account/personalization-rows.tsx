/*
 * Renders the rows for how models address and answer the person, each bound to its own preference.
 * The short rows hand their setting to a ready-made component, while InstructionsRow puts a
 * debounced text between the field and the preference.
 */
import { TextArea } from "../../kit/text-area.tsx";
import { SelectSetting } from "../choice-setting.tsx";
import { SettingRow } from "../setting-row.tsx";
import { TextSetting } from "../text-setting.tsx";
import { useDebouncedText } from "../use-debounced-text.ts";
import { usePrefSetting } from "../use-pref-setting.ts";
import { PersonalitySetting } from "./personality-setting.tsx";

const responseStyles = [
  { value: "default", label: "Default" },
  { value: "concise", label: "Concise" },
  { value: "explanatory", label: "Explanatory" },
  { value: "formal", label: "Formal" },
] as const;

/**
 * Taken from the options above, which are "as const" to keep their exact strings. A new option
 * widens the type by itself.
 */
type ResponseStyle = (typeof responseStyles)[number]["value"];

/** How models address and answer the person, in conversations that begin from now on. */
export function PersonalizationRows({ name }: { name: string }) {
  // The usePrefSetting calls inside the markup are hooks too, so those rows can't be made
  // conditional in place.
  return (
    <>
      <TextSetting
        id="profile.callMe"
        setting={usePrefSetting<string>(["callMe"])}
        input={{ placeholder: name, maxLength: 80 }}
      />
      <InstructionsRow />
      <PersonalitySetting />
      <SelectSetting
        id="personalization.responseStyle"
        setting={usePrefSetting<ResponseStyle>(["personalization", "responseStyle"])}
        unset="default"
        options={responseStyles}
      />
    </>
  );
}

function InstructionsRow() {
  const setting = usePrefSetting<string>(["personalization", "instructions"]);
  // An unset preference becomes "", which keeps the text area controlled from the start.
  const text = useDebouncedText({ value: setting.value ?? "", set: setting.set });
  return (
    <SettingRow id="personalization.instructions" setting={setting} stacked>
      {(label) => (
        <TextArea
          {...label}
          {...text}
          rows={6}
          placeholder="For example: I work in TypeScript and prefer short answers with code first."
          className="w-full"
        />
      )}
    </SettingRow>
  );
}
