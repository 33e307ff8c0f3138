import { Switch } from "../kit/switch.tsx";
import type { SettingBinding } from "./setting-binding.ts";
import { SettingRow, type SettingRowProps } from "./setting-row.tsx";

export interface SwitchSettingProps extends Omit<SettingRowProps, "setting" | "children"> {
  setting: SettingBinding<boolean | undefined>;
  /** What holds while nothing is stored. */
  unset?: boolean;
  /** Called after each change, with what was chosen. */
  onChanged?: (on: boolean) => void;
}

/** A row whose setting is on or off. */
export function SwitchSetting({ setting, unset = false, onChanged, ...row }: SwitchSettingProps) {
  const change = async (on: boolean) => {
    if (await setting.set(on)) onChanged?.(on);
  };
  return (
    <SettingRow {...row} setting={setting}>
      {(label) => <Switch {...label} checked={setting.value ?? unset} onCheckedChange={change} />}
    </SettingRow>
  );
}
