/*
 * Renders one labelled text box for a number. The value stays text in both directions, so
 * half-typed input such as "2." survives a render, and range problems arrive ready-made through
 * the error prop.
 */
import { Field } from "../../../../kit/field.tsx";
import { TextInput } from "../../../../kit/text-input.tsx";

interface TuningNumberProps {
  label: string;
  description?: string;
  /** What the model does by itself; unknown while an override hides it. */
  own?: string;
  disabled?: boolean;
  /**
   * Picks the on-screen keyboard only; typing "2.5" still reaches onChange.
   */
  isWhole?: boolean;
  value: string;
  onChange: (value: string) => void;
  error?: string;
}

export function TuningNumber(props: TuningNumberProps) {
  const { label, description, own, disabled, isWhole, value, onChange, error } = props;
  return (
    <Field label={label} description={description} error={error}>
      <TextInput
        inputMode={isWhole ? "numeric" : "decimal"}
        placeholder={own ?? "Automatic"}
        disabled={disabled}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
    </Field>
  );
}

export const tuningGridClass = "grid grid-cols-2 gap-x-3 gap-y-4 narrow:grid-cols-1";
