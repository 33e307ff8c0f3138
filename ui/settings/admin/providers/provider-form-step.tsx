/*
 * Holds one provider's form while it is filled in, tested and saved. Edits go through `change`,
 * errors are worked out anew from the form on each render, and both `test` and `save` stop if
 * there are any. Testing sends the draft and stays on this step, while saving refreshes the cached
 * queries and hands the result to the parent. Connecting an OpenRouter account ends in the same
 * `saved`.
 */
import type { ProviderStatus } from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { type FormEvent, useState } from "react";
import { toast } from "sonner";
import { useOpenRouterStatus } from "../../../client/plan-queries.ts";
import { queryClient } from "../../../client/query-client.ts";
import { detectedProvidersKey, queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useSecrets } from "../../../client/secret-queries.ts";
import { storedKeyHint } from "../../../client/stored-key-hint.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { OpenRouterConnectButton } from "../../plans/openrouter-connect-button.tsx";
import { ServerFormFooter } from "../../servers/server-form-footer.tsx";
import { useTrial } from "../use-trial.ts";
import { ProviderFields } from "./provider-fields.tsx";
import {
  formNeedsKey,
  openRouterDraft,
  type ProviderForm,
  toProviderDraft,
} from "./provider-form.ts";
import { ProviderNote } from "./provider-note.tsx";
import { ProviderTestStatus } from "./provider-test-status.tsx";
import { validateProviderForm } from "./validate-provider-form.ts";

interface ProviderFormStepProps {
  initial: ProviderForm;
  existing?: ProviderConfig;
  taken: ReadonlySet<string>;
  onBack?: () => void;
  onSaved: (provider: ProviderConfig) => void;
}

/** Everything about one provider, tried out before it is saved if the person likes. */
export function ProviderFormStep(props: ProviderFormStepProps) {
  const { initial, existing, taken, onBack, onSaved } = props;
  // Takes `initial` from the first render; a different one later has no effect without a remount.
  const [form, setForm] = useState(initial);
  // Set by the first test or save. Until then errors are computed but held back, so an untouched
  // form doesn't open full of complaints.
  const [attempted, setAttempted] = useState(false);
  const [busy, setBusy] = useState(false);
  const { data: secrets } = useSecrets();
  const { error, run } = useActionError();
  const connection = useTrial<{ status: ProviderStatus }>();

  const editing = existing !== undefined;
  // The key is on its way then.
  const isConnecting = useOpenRouterStatus(form.preset === "openrouter").data?.connecting ?? false;
  // Serves twice: as the hint in the key field, and as proof to the validation that a key exists
  // although the field is blank.
  const storedKey = storedKeyHint(existing?.apiKey, secrets);
  const errors = validateProviderForm(form, { taken, editing, hasStoredKey: Boolean(storedKey) });
  const isValid = Object.keys(errors).length === 0;
  // Also true with no errors at all, since `every` holds for an empty list. A missing key must not
  // block the OpenRouter button, because connecting supplies it.
  const isOnlyKeyMissing = Object.keys(errors).every((field) => field === "apiKey");

  // A test result speaks for the values that were tested, so an edit resets it.
  const change = (next: ProviderForm) => {
    setForm(next);
    connection.reset();
  };
  const test = () => {
    setAttempted(true);
    if (!isValid) return;
    // A stored key isn't in the form, so a valid form can still have none to send. The draft would
    // then be tested without a key; this asks for it instead.
    if (formNeedsKey(form) && !form.apiKey.trim() && !form.apiKeyFromEnv)
      connection.fail(
        "Enter the key again to test it. Saving re-checks the connection with the stored key.",
      );
    else connection.run(() => rpcClient.call("providers.test", toProviderDraft(form)));
  };
  // Starts the refetches without waiting for them, so the toast and the closing of the dialog
  // aren't held up.
  const saved = (provider: ProviderConfig) => {
    for (const queryKey of [
      queryKeys.models,
      queryKeys.providers,
      queryKeys.secrets,
      detectedProvidersKey,
    ])
      queryClient.invalidateQueries({ queryKey });
    toast.success(`${editing ? "Saved" : "Added"} ${provider.name}`);
    onSaved(provider);
  };
  // The default has to be prevented before the early return, or the browser would submit the form
  // itself and reload the page. Checking `busy` stops a second submit, such as another press of
  // Enter, from saving twice.
  const save = async (event: FormEvent) => {
    event.preventDefault();
    setAttempted(true);
    if (!isValid || busy) return;
    setBusy(true);
    // `saved` runs inside the action, after the call has returned. If the call fails there is no
    // toast, the dialog stays open and the typed values are kept.
    await run(async () => saved(await rpcClient.call("providers.save", toProviderDraft(form))));
    setBusy(false);
  };

  return (
    <form noValidate onSubmit={save}>
      <div className="flex flex-col gap-4">
        <ProviderNote form={form} />
        {form.preset === "openrouter" && (
          <OpenRouterConnectButton
            draft={isOnlyKeyMissing ? openRouterDraft(form) : undefined}
            onInvalid={() => setAttempted(true)}
            onConnected={saved}
          />
        )}
        <ProviderFields
          form={form}
          onChange={change}
          errors={attempted && !busy && !isConnecting ? errors : {}}
          taken={taken}
          editing={editing}
          storedKey={storedKey}
        />
        <ProviderTestStatus test={connection.trial} />
        {error && (
          <p role="alert" className="text-sm text-danger-text">
            {error}
          </p>
        )}
      </div>
      <ServerFormFooter
        testLabel="Test connection"
        isTesting={connection.trial.phase === "running"}
        onTest={test}
        onBack={onBack}
        submitLabel={editing ? "Save" : "Add provider"}
        isSaving={busy}
      />
    </form>
  );
}
