/*
 * Shows one text field with a submit button and an optional error below it. It holds no state: the
 * caller owns the text, the running flag and the error, and hears of each edit through onChange.
 */
import type { FormEvent } from "react";
import { Button } from "../../kit/button.tsx";
import { TextInput } from "../../kit/text-input.tsx";

interface SourceFormProps {
  label: string;
  placeholder: string;
  submitLabel: string;
  value: string;
  onChange: (value: string) => void;
  running: boolean;
  error: string | undefined;
  onSubmit: () => unknown;
}

/** Asks for the repository that something comes from. */
export function SourceForm(props: SourceFormProps) {
  const { label, placeholder, submitLabel, value, onChange, running, error, onSubmit } = props;
  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load a page.
    event.preventDefault();
    // The Enter key can submit too, so blank text and a second submit during a run are stopped
    // here. Trimming serves only this test.
    if (value.trim() && !running) onSubmit();
  };
  return (
    <form onSubmit={submit}>
      <div className="flex gap-2">
        <TextInput
          aria-label={label}
          placeholder={placeholder}
          autoComplete="off"
          autoCapitalize="none"
          spellCheck={false}
          invalid={error !== undefined}
          value={value}
          onChange={(event) => onChange(event.target.value)}
          className="flex-1 font-mono text-sm"
        />
        <Button type="submit" disabled={!value.trim()} loading={running}>
          {submitLabel}
        </Button>
      </div>
      {error && (
        <p role="alert" className="mt-1.5 text-sm text-danger-text">
          {error}
        </p>
      )}
    </form>
  );
}
