/*
 * Lays out the form for one media provider, with the key field, model list and GPU section shown
 * only for presets that call for them. It holds no draft state: the sections send partial changes,
 * `set` merges them into the current draft, and the parent gets the whole draft back. Renaming
 * goes through `renameMediaDraft` instead, because the id may have to follow the name. Errors
 * arrive ready made and are handed to the fields they belong to.
 */
import { openExternal } from "../../../client/open-external.ts";
import { useSettings } from "../../../client/settings-queries.ts";
import { Button } from "../../../kit/button.tsx";
import { Field } from "../../../kit/field.tsx";
import { TextButton } from "../../../kit/text-button.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import { SecretKeyInput } from "../../secret-key-input.tsx";
import { ServerAddressFields } from "../../servers/server-address-fields.tsx";
import { GpuSharingSection } from "./gpu-sharing-section.tsx";
import {
  type MediaDraft,
  type MediaDraftErrors,
  needsDeployments,
  renameMediaDraft,
} from "./media-draft.ts";
import { MediaModelListEditor } from "./media-model-list-editor.tsx";
import { keySharingProviders } from "./media-neighbours.ts";
import { isOwnServer } from "./media-preset-chooser.tsx";

interface MediaFieldsProps {
  draft: MediaDraft;
  /**
   * Takes a whole draft, while the key field and the GPU section below report only the part that
   * changed.
   */
  onChange: (draft: MediaDraft) => void;
  errors: MediaDraftErrors;
  taken: ReadonlySet<string>;
  editing: boolean;
  storedKey?: string;
}

export function MediaFields(props: MediaFieldsProps) {
  const { draft, onChange, errors, taken, editing, storedKey } = props;
  const { preset } = draft;
  // Merges into the draft of this render, so of two calls in one event the second would undo the
  // first. Fields that change together must go in one call, as `keyFrom` and `apiKey` do when a
  // key is borrowed.
  const set = (part: Partial<MediaDraft>) => onChange({ ...draft, ...part });
  // Decides only whether the list editor is shown. Models in the draft are sent to the backend
  // even when it is hidden.
  const namesModels =
    Boolean(preset.suggestedModels) ||
    needsDeployments(preset) ||
    preset.id === "openai-compatible";
  return (
    <>
      {preset.help && <p className="text-sm text-secondary">{preset.help}</p>}
      <ServerAddressFields
        value={draft}
        errors={errors}
        isSaved={editing}
        onRename={(name) => onChange(renameMediaDraft(draft, name, taken))}
        onChange={set}
      />
      {preset.key !== "none" && (
        <MediaKeyField draft={draft} onChange={set} error={errors.apiKey} storedKey={storedKey} />
      )}
      {namesModels && (
        <MediaModelListEditor
          areDeployments={needsDeployments(preset)}
          models={draft.models}
          onChange={(models) => set({ models })}
          error={errors.models}
        />
      )}
      <Field
        label="Requests at once"
        description="What the server can take; Velmora queues the rest. Automatic: one at a time on this computer or your network."
        error={errors.parallelRequests}
      >
        <TextInput
          inputMode="numeric"
          placeholder="Automatic"
          value={draft.parallelRequests}
          onChange={(event) => set({ parallelRequests: event.target.value })}
        />
      </Field>
      {isOwnServer(preset) && <GpuSharingSection draft={draft} onChange={set} />}
    </>
  );
}

interface MediaKeyFieldProps {
  draft: MediaDraft;
  onChange: (part: Partial<MediaDraft>) => void;
  error?: string;
  storedKey?: string;
}

/** A key of its own, or that of a text provider at the same service. */
function MediaKeyField({ draft, onChange, error, storedKey }: MediaKeyFieldProps) {
  const { settings } = useSettings();
  const { preset, apiKey, keyFrom } = draft;
  const { key, keyUrl } = preset;
  // Empty until the settings are there. Until then no key is offered for use, and a key already
  // borrowed is labelled with the lender's id instead of its name.
  const providers = settings?.providers ?? [];
  // Once a key is borrowed the offers disappear; dropping the copy clears `keyFrom` and brings
  // them back. Borrowing also empties the typed key, and `mediaProviderInput` would prefer
  // `keyFrom` to it anyway.
  const lenders = keyFrom ? [] : keySharingProviders(preset, providers);
  // Changes wording only; `validateMediaDraft` decides whether a missing key is a fault. This
  // field isn't rendered for presets whose key is "none", so false means optional here.
  const isRequired = key === "required";
  return (
    <div className="flex flex-col items-start gap-2">
      <Field
        label="API key"
        description={
          isRequired ? (
            <>
              Stored encrypted by Velmora, never in settings files.
              {keyUrl && (
                <>
                  {" "}
                  <TextButton onClick={() => openExternal(keyUrl)}>Get a key</TextButton>
                </>
              )}
            </>
          ) : (
            "Optional. Only needed if the server asks for one."
          )
        }
        error={error}
        className="w-full"
      >
        <SecretKeyInput
          value={apiKey}
          onValueChange={(next) => onChange({ apiKey: next })}
          stored={storedKey}
          copiedFrom={keyFrom && (providers.find(({ id }) => id === keyFrom)?.name ?? keyFrom)}
          onDropCopy={() => onChange({ keyFrom: undefined })}
          placeholder={isRequired ? "Paste your API key" : "Optional"}
          invalid={error !== undefined}
        />
      </Field>
      {lenders.map(({ id, name }) => (
        <Button key={id} size="xs" onClick={() => onChange({ keyFrom: id, apiKey: "" })}>
          Use the key from {name}
        </Button>
      ))}
    </div>
  );
}
