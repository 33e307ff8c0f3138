/*
 * Renders one preference as a settings row, either as a strip of segments or as a drop-down list.
 * Both components follow the same path: `SettingRow` receives the binding and hands label props to
 * its child function, the control shows `setting.value ?? unset`, and a choice goes straight to
 * `setting.set`. Neither keeps state of its own.
 */
import { SegmentedControl, type SegmentedItem } from "../kit/segmented-control.tsx";
import { Select, type SelectProps } from "../kit/select.tsx";
import type { SettingBinding } from "./setting-binding.ts";
import { SettingRow, type SettingRowProps } from "./setting-row.tsx";

/**
 * `setting` and `children` are taken out of the row's props because both are supplied here: the
 * binding with a narrower type, the children as the control itself.
 */
interface ChoiceProps<Value extends string> extends Omit<SettingRowProps, "setting" | "children"> {
  setting: SettingBinding<Value | undefined>;
  /** What holds while nothing is stored. */
  unset: Value;
}

export interface SegmentsSettingProps<Value extends string> extends ChoiceProps<Value> {
  items: readonly SegmentedItem<Value>[];
  variant?: "text" | "icon";
}

/** A row that offers a few choices side by side. */
export function SegmentsSetting<Value extends string>({
  setting,
  unset,
  items,
  variant,
  ...row
}: SegmentsSettingProps<Value>) {
  // `unset` is display only: it is shown while the value is null or undefined and is not stored
  // until the person picks something.
  return (
    <SettingRow {...row} setting={setting}>
      {(label) => (
        <SegmentedControl<Value>
          {...label}
          items={items}
          variant={variant}
          size="sm"
          value={setting.value ?? unset}
          onValueChange={setting.set}
        />
      )}
    </SettingRow>
  );
}

export interface SelectSettingProps<Value extends string>
  extends ChoiceProps<Value>,
    Pick<SelectProps<Value>, "options" | "renderOption"> {}

/** A row whose choices open in a list. */
export function SelectSetting<Value extends string>({
  setting,
  unset,
  options,
  renderOption,
  ...row
}: SelectSettingProps<Value>) {
  // `{...label}` comes first, so the props written after it win if a name appears in both.
  return (
    <SettingRow {...row} setting={setting}>
      {(label) => (
        <Select<Value>
          {...label}
          variant="field"
          options={options}
          renderOption={renderOption}
          value={setting.value ?? unset}
          onValueChange={setting.set}
          className="max-w-full"
        />
      )}
    </SettingRow>
  );
}
