import { Field } from "../../../../kit/field.tsx";
import { Select, type SelectOption } from "../../../../kit/select.tsx";
import { TextInput } from "../../../../kit/text-input.tsx";
import { AUTO } from "./tuning-form.ts";

interface TuningChoiceProps {
  label: string;
  description?: string;
  /** Absent: the model takes any name. */
  choices?: readonly SelectOption[];
  /** What the model does by itself. */
  own?: string;
  maxLength: number;
  value: string;
  onChange: (value: string) => void;
}

/** One of what a model offers, or what it takes by itself. */
export function TuningChoice(props: TuningChoiceProps) {
  const { label, description, choices, own, maxLength, value, onChange } = props;
  if (!choices?.length)
    return (
      <Field label={label} description={description}>
        <TextInput
          spellCheck={false}
          maxLength={maxLength}
          placeholder={own ?? "Automatic"}
          value={value === AUTO ? "" : value}
          onChange={(event) => onChange(event.target.value || AUTO)}
        />
      </Field>
    );
  const options = [{ value: AUTO, label: own ? `Automatic (${own})` : "Automatic" }, ...choices];
  // A choice that was taken out of the model's list still holds.
  if (!options.some((option) => option.value === value)) options.push({ value, label: value });
  return (
    <Field label={label} description={description}>
      <Select variant="field" options={options} value={value} onValueChange={onChange} />
    </Field>
  );
}

export const choicesOf = (names: readonly string[] | undefined) =>
  names?.map((name) => ({ value: name, label: name }));
