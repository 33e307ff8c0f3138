/*
 * Draws the inputs for a service that is set up without sign-in: its token, if it asks for one,
 * then its own fields and hints. The parent holds all values and decides when something counts as
 * missing, so this part only displays and reports changes.
 */
import { openExternal } from "../../../client/open-external.ts";
import { Field } from "../../../kit/field.tsx";
import { TextButton } from "../../../kit/text-button.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import type { ConnectorPreset, PresetField } from "./connector-presets.ts";

interface PresetTokenFieldsProps {
  preset: ConnectorPreset;
  token: string;
  /**
   * Keyed by field id. A field nobody has typed in has no entry and shows as empty.
   */
  fields: Readonly<Record<string, string>>;
  onTokenChange: (token: string) => void;
  /**
   * Gets the whole record, the other fields included, not just the changed one.
   */
  onFieldsChange: (fields: Readonly<Record<string, string>>) => void;
  tokenError: string | undefined;
  /** Fields to mark as still empty. */
  missing: readonly PresetField[];
  /** It becomes the person's own connector. */
  own: boolean;
}

/** What a service wants to know from whoever doesn't sign in with it. */
export function PresetTokenFields(props: PresetTokenFieldsProps) {
  // `missing` is matched by object identity, so it must hold the very objects from
  // `preset.fields`; equal copies would mark nothing.
  const { preset, token, fields, onTokenChange, onFieldsChange, tokenError, missing, own } = props;
  // Each of these is optional and leaves no trace when absent; without `token` there is no token
  // input at all.
  const { token: asked, setup, note } = preset;
  return (
    <>
      {asked && (
        <Field
          label={asked.label}
          error={tokenError}
          description={
            <>
              {asked.help}{" "}
              {own
                ? "Kept encrypted on the server, for you only."
                : "Stored encrypted by Velmora, never in settings files."}{" "}
              <TextButton onClick={() => openExternal(asked.url)}>Create one</TextButton>
            </>
          }
        >
          <TextInput
            type="password"
            autoComplete="off"
            placeholder="Paste it here"
            value={token}
            onChange={(event) => onTokenChange(event.target.value)}
          />
        </Field>
      )}
      {preset.fields.map((field) => (
        <Field
          key={field.id}
          label={field.label}
          error={missing.includes(field) && `Enter the ${field.label.toLowerCase()}.`}
        >
          <TextInput
            placeholder={field.placeholder}
            autoComplete="off"
            spellCheck={false}
            value={fields[field.id] ?? ""}
            onChange={(event) => onFieldsChange({ ...fields, [field.id]: event.target.value })}
          />
        </Field>
      ))}
      {setup && <p className="text-secondary">{setup}</p>}
      {note && <p className="text-sm text-muted">{note}</p>}
    </>
  );
}
