/*
 * Shows the form for adding or editing a decision service, with a trial run beside the save. What
 * is typed lives in one ServiceForm object, which is validated on each render. Test and Save both
 * turn it into a draft with serviceDraft and send that to the backend, so a trial uses the same
 * values that a save would store. A trial ends in ServiceTestResult, while a save updates the
 * query cache and then hands control back through onSaved.
 */
import type { DecisionServiceConfig, DecisionServiceTest } from "@velmora/protocol/decisions";
import { type FormEvent, useState } from "react";
import { toast } from "sonner";
import { openExternal } from "../../../client/open-external.ts";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useSecrets } from "../../../client/secret-queries.ts";
import { storedKeyHint } from "../../../client/stored-key-hint.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { Field } from "../../../kit/field.tsx";
import { Notice } from "../../../kit/notice.tsx";
import { Spinner } from "../../../kit/spinner.tsx";
import { TextButton } from "../../../kit/text-button.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import { SecretKeyInput } from "../../secret-key-input.tsx";
import { ServerFormFooter } from "../../servers/server-form-footer.tsx";
import { type Trial, useTrial } from "../use-trial.ts";
import { type ServiceForm, serviceDraft, validateServiceForm } from "./service-form.ts";
import { serviceTestText } from "./service-test-text.ts";

interface ServiceFormStepProps {
  initial: ServiceForm;
  existing?: DecisionServiceConfig;
  onBack?: () => void;
  onSaved: () => void;
}

export function ServiceFormStep({ initial, existing, onBack, onSaved }: ServiceFormStepProps) {
  // The initial form is read on the first render only. To show another service, the caller has to
  // mount the step anew.
  const [form, setForm] = useState(initial);
  const [attempted, setAttempted] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  const { data: secrets } = useSecrets();
  const { error, run } = useActionError();
  const { trial, ...service } = useTrial<DecisionServiceTest>();

  const faults = validateServiceForm(form);
  const isValid = Object.keys(faults).length === 0;
  // Faults stay hidden until the first Test or Save, so a new custom service doesn't open with a
  // complaint about its empty name. isValid looks at the faults themselves and holds from the
  // start.
  const errors = attempted ? faults : {};
  const storedKey = storedKeyHint(existing?.apiKey, secrets);
  const { keyUrl, help } = form.preset;

  // Merges one changed field into the form and resets the trial, since an earlier result says
  // nothing about the new values. It spreads the form of the current render, so two calls in one
  // handler would lose the first change: pass both fields in one part.
  const set = (part: Partial<ServiceForm>) => {
    setForm({ ...form, ...part });
    service.reset();
  };
  // Tries the service as typed, without saving it. An invalid form sends nothing and only makes
  // its faults visible.
  const test = () => {
    setAttempted(true);
    if (isValid)
      service.run(() => rpcClient.call("decisions.testService", serviceDraft(form, existing)));
  };
  // Keeps the browser from submitting the form itself, then sends the draft unless a field is
  // wrong or a save is already under way. The steps after the call run only once the backend has
  // accepted it, so a failed save leaves the step open with what was typed.
  const save = async (event: FormEvent) => {
    event.preventDefault();
    setAttempted(true);
    if (!isValid || isSaving) return;
    setIsSaving(true);
    await run(async () => {
      const status = await rpcClient.call("decisions.saveService", serviceDraft(form, existing));
      // The reply is the new status, so it goes straight into the cache. Settings and secrets
      // changed too but aren't in the reply, so they are marked stale. Nobody waits for that
      // refetch before onSaved.
      queryClient.setQueryData(queryKeys.decisions, status);
      for (const queryKey of [queryKeys.settings, queryKeys.secrets])
        queryClient.invalidateQueries({ queryKey });
      toast.success(`${existing ? "Saved" : "Added"} ${form.name.trim()}`);
      onSaved();
    });
    setIsSaving(false);
  };

  // noValidate turns off the browser's own checks, so that validateServiceForm alone decides what
  // is wrong and how it is worded.
  return (
    <form noValidate onSubmit={save}>
      <div className="flex flex-col gap-4">
        <p className="text-sm text-secondary">{help}</p>
        <Field label="Name" error={errors.name}>
          <TextInput
            autoFocus
            value={form.name}
            onChange={(event) => set({ name: event.target.value })}
          />
        </Field>
        <Field label="Address" description="Without /v1." error={errors.address}>
          <TextInput
            inputMode="url"
            spellCheck={false}
            placeholder="https://decisions.example.com"
            value={form.address}
            onChange={(event) => set({ address: event.target.value })}
          />
        </Field>
        <Field
          label="API key"
          description={
            <>
              {storedKey
                ? "The saved key stays unless you replace it."
                : "Stored encrypted by Velmora, never in settings files."}
              {keyUrl && (
                <>
                  {" "}
                  <TextButton onClick={() => openExternal(keyUrl)}>Get a key</TextButton>
                </>
              )}
            </>
          }
        >
          <SecretKeyInput
            value={form.apiKey}
            onValueChange={(apiKey) => set({ apiKey })}
            stored={storedKey}
            placeholder={keyUrl ? "Paste your API key" : "Optional"}
          />
        </Field>
        <Field
          label="Models"
          description="Optional, separated by commas. Left empty, the service lists its own."
          error={errors.models}
        >
          <TextInput
            spellCheck={false}
            placeholder="Asked of the service"
            value={form.models}
            onChange={(event) => set({ models: event.target.value })}
            className="font-mono text-sm"
          />
        </Field>
        <ServiceTestResult trial={trial} />
        {error && (
          <p role="alert" className="text-sm text-danger-text">
            {error}
          </p>
        )}
      </div>
      <ServerFormFooter
        testLabel="Test"
        isTesting={trial.phase === "running"}
        onTest={test}
        onBack={onBack}
        submitLabel={existing ? "Save" : "Add service"}
        isSaving={isSaving}
      />
    </form>
  );
}

/**
 * Tells two failures apart: "failed" means that the call itself didn't succeed, while "done" with
 * ok false means that the backend replied and the service didn't pass.
 */
function ServiceTestResult({ trial }: { trial: Trial<DecisionServiceTest> }) {
  // The live region stays in the page even with nothing to say, because screen readers announce
  // changes to a region they already know. While empty it is hidden, so it takes no gap in the
  // column.
  return (
    <div aria-live="polite" className="empty:hidden">
      {trial.phase === "running" && (
        <p className="flex items-center gap-2 text-muted">
          <Spinner /> Testing…
        </p>
      )}
      {trial.phase === "failed" && <Notice tone="danger">{trial.message}</Notice>}
      {trial.phase === "done" && (
        <Notice tone={trial.result.ok ? "success" : "danger"}>
          {serviceTestText(trial.result)}
        </Notice>
      )}
    </div>
  );
}
