/*
 * Lays out the inputs for adding or editing a provider. It keeps no state of its own: an edit
 * builds a whole new form from the `form` prop and passes it to `onChange`, and the parent must
 * hand that form back before the inputs show it. The type and preset decide how the key field is
 * worded and whether a memory budget is asked for.
 */
import { Field } from "../../../kit/field.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import { SecretKeyInput } from "../../secret-key-input.tsx";
import { ServerAddressFields } from "../../servers/server-address-fields.tsx";
import { HeadersEditor } from "./headers-editor.tsx";
import { HOSTED_PROVIDER_TYPES } from "./hosted-provider-types.ts";
import { MemoryBudget } from "./memory-budget.tsx";
import { formNeedsKey, type ProviderForm, renameProviderForm } from "./provider-form.ts";
import type { ProviderFormErrors } from "./validate-provider-form.ts";

interface ProviderFieldsProps {
  form: ProviderForm;
  onChange: (form: ProviderForm) => void;
  /**
   * Shown as given, so the parent decides when a message may appear and passes an empty object
   * until then.
   */
  errors: ProviderFormErrors;
  /**
   * Ids that a new name must not lead to.
   */
  taken: ReadonlySet<string>;
  editing: boolean;
  /**
   * A hint at the key already saved; the key itself isn't part of the form.
   */
  storedKey?: string;
}

/**
 * The two limits stay text while they are typed, so a blank field can mean automatic and a
 * half-typed one isn't rewritten.
 */
export function ProviderFields(props: ProviderFieldsProps) {
  const { form, onChange, errors, taken, editing, storedKey } = props;
  // Merges into the form of this render. Two calls in one event would both start from the same
  // form and the second would undo the first, so fields that change together belong in one call.
  const set = (part: Partial<ProviderForm>) => onChange({ ...form, ...part });
  const needsKey = formNeedsKey(form);
  // Renaming goes through `renameProviderForm` instead of `set`, as the id may have to change
  // along with the name.
  return (
    <>
      <ServerAddressFields
        value={form}
        errors={errors}
        isSaved={editing}
        onRename={(name) => onChange(renameProviderForm(form, name, taken))}
        onChange={set}
      />
      <Field
        label="API key"
        description={
          needsKey
            ? "Stored encrypted by Velmora, never in settings files."
            : "Optional. Only needed if the server asks for one."
        }
        error={errors.apiKey}
      >
        <SecretKeyInput
          value={form.apiKey}
          onValueChange={(apiKey) => set({ apiKey })}
          stored={storedKey}
          envVar={form.apiKeyFromEnv}
          onDropEnv={() => set({ apiKeyFromEnv: undefined })}
          placeholder={needsKey ? "Paste your API key" : "Optional"}
        />
      </Field>
      <HeadersEditor
        headers={form.headers}
        onChange={(headers) => set({ headers })}
        error={errors.headers}
      />
      {!HOSTED_PROVIDER_TYPES.includes(form.type) && !form.preset && (
        <MemoryBudget
          isOllama={form.type === "ollama"}
          value={form.vramGB}
          onChange={(vramGB) => set({ vramGB })}
          error={errors.vramGB}
        />
      )}
      <div className="flex flex-col gap-2">
        <div className="grid grid-cols-2 gap-3">
          <Field label="Requests at once" error={errors.parallelRequests}>
            <TextInput
              inputMode="numeric"
              placeholder="Automatic"
              value={form.parallelRequests}
              onChange={(event) => set({ parallelRequests: event.target.value })}
            />
          </Field>
          <Field label="Models at once" error={errors.modelsAtOnce}>
            <TextInput
              inputMode="numeric"
              placeholder="Automatic"
              value={form.modelsAtOnce}
              onChange={(event) => set({ modelsAtOnce: event.target.value })}
            />
          </Field>
        </div>
        <p className="text-sm text-muted">
          What the server’s GPU can take. Velmora queues the rest, lets sub-agents take turns and
          keeps helper work on the loaded model instead of swapping. Automatic: what the server
          reports, else one of each on this computer or your network.
        </p>
      </div>
    </>
  );
}
