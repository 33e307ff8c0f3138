/*
 * Offers the switch for the dictation engine on computers where Mac speech is available, and
 * renders nothing elsewhere. The flag is read and set through the client's speech module, so no
 * state is held here.
 */
import {
  setDictationEngineFlag,
  useDictationEngineFlag,
  useMacSpeechAvailable,
} from "../../../client/mac-speech.ts";
import { Switch } from "../../../kit/switch.tsx";
import { SettingRow } from "../../setting-row.tsx";
import { SettingsSection } from "../../settings-section.tsx";

/** Only for computers that write down speech by themselves. */
export function DictationEngineSection() {
  // Both hooks run before the early return, because React needs the same hooks in the same order
  // on every render.
  const isAvailable = useMacSpeechAvailable();
  const isOn = useDictationEngineFlag();
  if (!isAvailable) return null;
  return (
    <SettingsSection title="Dictation">
      <SettingRow id="developer.dictationEngine">
        {(label) => <Switch {...label} checked={isOn} onCheckedChange={setDictationEngineFlag} />}
      </SettingRow>
    </SettingsSection>
  );
}
