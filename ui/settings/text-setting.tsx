import type { ComponentProps } from "react";
import { classNames } from "../kit/class-names.ts";
import { TextInput } from "../kit/text-input.tsx";
import type { SettingBinding } from "./setting-binding.ts";
import { SettingRow, type SettingRowProps } from "./setting-row.tsx";
import { useDebouncedText } from "./use-debounced-text.ts";

export interface TextSettingProps extends Omit<SettingRowProps, "setting" | "children"> {
  setting: SettingBinding<string | undefined>;
  /** Saves something else than the text as it was typed. */
  onSave?: (text: string) => Promise<boolean>;
  input?: Omit<ComponentProps<typeof TextInput>, "value" | "onChange" | "onFocus" | "onBlur">;
}

/** A row with a line of text, saved while the person types. */
export function TextSetting({ setting, onSave, input, ...row }: TextSettingProps) {
  const text = useDebouncedText({ value: setting.value ?? "", set: onSave ?? setting.set });
  return (
    <SettingRow {...row} setting={setting}>
      {(label) => (
        <TextInput
          {...label}
          {...input}
          {...text}
          className={classNames("w-64 narrow:w-full", input?.className)}
        />
      )}
    </SettingRow>
  );
}
