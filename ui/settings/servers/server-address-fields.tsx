/*
 * Renders the name, ID and base URL fields of a server form. All values and errors come from the
 * owner, and each edit goes back through a callback without being checked here.
 */
import { Field } from "../../kit/field.tsx";
import { TextInput } from "../../kit/text-input.tsx";

interface ServerAddress {
  readonly name: string;
  readonly id: string;
  readonly baseUrl: string;
}

interface ServerAddressFieldsProps {
  value: ServerAddress;
  /**
   * Keyed by the fields of ServerAddress, so a field added there gets a place for its error too.
   */
  errors: { readonly [Field in keyof ServerAddress]?: string | undefined };
  /** Models and conversations refer to its id by now. */
  isSaved: boolean;
  /**
   * Separate from onChange, so the owner can do more on a rename than store the name.
   */
  onRename: (name: string) => void;
  /**
   * Carries just the edited field, to be merged by the owner. An ID always comes with idEdited,
   * which tells that it was typed by hand.
   */
  onChange: (part: { id: string; idEdited: true } | { baseUrl: string }) => void;
}

/** What a server is called, by people and by references to its models, and where it is. */
export function ServerAddressFields(props: ServerAddressFieldsProps) {
  const { value, errors, isSaved, onRename, onChange } = props;
  // The ID's help line previews a reference: "local" gives local/model-name, and an empty ID falls
  // back to id/model-name. Once saved, only the ID is locked; name and URL stay editable.
  return (
    <>
      <Field label="Name" error={errors.name}>
        <TextInput
          autoFocus
          value={value.name}
          onChange={(event) => onRename(event.target.value)}
        />
      </Field>
      <Field
        label="ID"
        description={`Models are referenced as ${value.id || "id"}/model-name.`}
        error={errors.id}
      >
        <TextInput
          spellCheck={false}
          disabled={isSaved}
          value={value.id}
          onChange={(event) => onChange({ id: event.target.value, idEdited: true })}
        />
      </Field>
      <Field label="Base URL" error={errors.baseUrl}>
        <TextInput
          inputMode="url"
          spellCheck={false}
          value={value.baseUrl}
          onChange={(event) => onChange({ baseUrl: event.target.value })}
        />
      </Field>
    </>
  );
}
