/*
 * A controlled text field for a connector's name, with a preview of how its tools will be named.
 */
import { Field } from "../../../kit/field.tsx";
import { TextInput } from "../../../kit/text-input.tsx";

interface ConnectorNameFieldProps {
  value: string;
  onChange: (name: string) => void;
  error?: string | undefined;
  /** Begins the line of help. */
  whose?: "Tools appear" | "Its tools appear";
  disabled?: boolean;
  autoFocus?: boolean;
}

/**
 * The preview trims: " github " gives mcp__github__tool, and a blank value gives mcp__name__tool.
 * onChange still passes on the text as typed, so trimming is up to whoever saves it.
 */
export function ConnectorNameField(props: ConnectorNameFieldProps) {
  const { value, onChange, error, whose = "Tools appear", disabled, autoFocus } = props;
  return (
    <Field
      label="Name"
      description={`${whose} to models as mcp__${value.trim() || "name"}__tool.`}
      error={error}
    >
      <TextInput
        autoFocus={autoFocus}
        disabled={disabled}
        autoCapitalize="none"
        autoComplete="off"
        spellCheck={false}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
    </Field>
  );
}
