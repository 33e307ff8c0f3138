/*
 * Edits how many days checkpoints are kept, as text that is checked before it is saved. The
 * debounced field hands its text to the setter, which either stores a number or marks it refused.
 */
import { useState } from "react";
import { TextInput } from "../../../kit/text-input.tsx";
import { SettingRow } from "../../setting-row.tsx";
import { useDebouncedText } from "../../use-debounced-text.ts";
import { useServerSetting } from "../../use-server-setting.ts";

/**
 * Digits only, so "1.5", "-3", "1e3" and an empty field fail, as do "0" and "3651"; "30" passes.
 */
const isDays = (text: string) => /^\d+$/.test(text) && Number(text) >= 1 && Number(text) <= 3650;

export function CheckpointRetentionSetting() {
  const setting = useServerSetting<number>(["checkpoints", "retentionDays"]);
  const [refused, setRefused] = useState(false);
  const text = useDebouncedText({
    value: String(setting.value ?? ""),
    set: async (days) => {
      setRefused(!isDays(days));
      // Refused text yields false without reaching the server, so the saved value stays.
      return isDays(days) && setting.set(Number(days));
    },
  });
  return (
    <SettingRow
      id="checkpoints.retentionDays"
      setting={setting}
      error={refused ? "Enter whole days, 1 to 3650." : setting.error}
    >
      {(label) => (
        <div className="flex items-center gap-2">
          <TextInput
            {...label}
            {...text}
            inputMode="numeric"
            invalid={refused}
            className="w-20 text-right tabular-nums"
          />
          days
        </div>
      )}
    </SettingRow>
  );
}
