/*
 * Builds the id of a decision model from a provider and a typed name, and hands it to the caller
 * to use. Before that, the model can be tried with a small fixed question, without saving
 * anything. Names known from the provider's models are suggested while typing. Changing either
 * part drops the result of the last try, so a result shown belongs to the current entries.
 */
import type { DecideInput } from "@velmora/protocol/decisions";
import { type FormEvent, useState } from "react";
import { useModels } from "../../../client/model-queries.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { Button } from "../../../kit/button.tsx";
import { Field } from "../../../kit/field.tsx";
import { FormDialog } from "../../../kit/form-dialog.tsx";
import { Select } from "../../../kit/select.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import { useTrial } from "../use-trial.ts";

/**
 * Applied after filtering, so a longer name can bring up models that were beyond the first eight
 * before.
 */
const mostSuggestions = 8;

/**
 * One short yes-or-no question, to see whether the model answers at all. The answer itself isn't
 * looked at: the dialog shows just the time it took.
 */
const probe: DecideInput = {
  state: "The sky is blue.",
  questions: [{ name: "probe", type: "yesno", instructions: "Is this sentence about the sky?" }],
};

interface ProviderModelDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  providers: readonly { id: string; name: string }[];
  /**
   * Gets the finished id, such as `text:lab:nimble`, and is called right before the dialog closes.
   */
  onUse: (source: string) => void;
}

/** Names a decision model that its server doesn't list as one. Needs a new `key` at each opening. */
export function ProviderModelDialog(props: ProviderModelDialogProps) {
  const { open, onOpenChange, providers, onUse } = props;
  // Starts with the first provider. An empty string stands for none, and then no source can be
  // built. Like the text and the trial, this is set at mounting, which is why each opening needs a
  // new `key`.
  const [provider, setProvider] = useState(providers[0]?.id ?? "");
  const [text, setText] = useState("");
  const { data: models = [] } = useModels();
  const { trial, run, reset } = useTrial<{ ms: number }>();

  const name = text.trim();
  // With provider `lab` and the text " nimble ", this is `text:lab:nimble`. If the name is blank
  // or there is no provider, it is undefined, which disables both trying and submitting.
  const source = provider && name ? `text:${provider}:${name}` : undefined;
  // Matches any part of the name, whatever its case: "NIM" finds `nimble`. An empty field matches
  // everything, so the provider's first eight models are offered. A name typed in full is left
  // out, as choosing it would change nothing.
  const suggestions = models
    .filter(({ providerId }) => providerId === provider)
    .map(({ modelId }) => modelId)
    .filter((id) => id.toLowerCase().includes(name.toLowerCase()) && id !== name)
    .slice(0, mostSuggestions);

  // Used by the field and by the suggestions, so that both also clear the last result.
  const type = (next: string) => {
    setText(next);
    reset();
  };
  const use = (event: FormEvent) => {
    event.preventDefault();
    // Checked here too, so that a submit that arrives without a complete id saves nothing and
    // leaves the dialog open. A successful try isn't required.
    if (!source) return;
    onUse(source);
    onOpenChange(false);
  };

  // Trying sends the probe with the id typed here as `source`, so this model is asked, whichever
  // one is chosen in the settings.
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      width={480}
      title="A model of a provider"
      description="Name a decision model of a provider set up already, as its server calls it: LM Studio, llama.cpp, Ollama or another OpenAI-compatible server."
      submitLabel="Use it"
      canSubmit={source !== undefined}
      onSubmit={use}
      leading={
        <Button
          disabled={!source}
          loading={trial.phase === "running"}
          onClick={() => run(() => rpcClient.call("decisions.decide", { ...probe, source }))}
        >
          Try
        </Button>
      }
    >
      <Field label="Provider">
        <Select
          variant="field"
          options={providers.map(({ id, name }) => ({ value: id, label: name }))}
          value={provider}
          onValueChange={(next) => {
            setProvider(next);
            // The same name at another provider is another model, so the result goes. The typed
            // name stays, and the suggestions follow the new provider.
            reset();
          }}
        />
      </Field>
      <Field
        label="Model"
        description="Its name on the server, such as nimble or bespokelabs/nimble."
      >
        <TextInput
          autoFocus
          autoComplete="off"
          spellCheck={false}
          placeholder="nimble"
          value={text}
          onChange={(event) => type(event.target.value)}
          className="font-mono text-sm"
        />
      </Field>
      {suggestions.length > 0 && (
        <fieldset aria-label="Models of this provider" className="flex flex-wrap gap-1.5">
          {suggestions.map((id) => (
            <Button
              key={id}
              size="xs"
              onClick={() => type(id)}
              className="max-w-full font-mono font-normal"
            >
              <span className="truncate">{id}</span>
            </Button>
          ))}
        </fieldset>
      )}
      <div aria-live="polite" className="text-sm empty:hidden">
        {trial.phase === "done" && (
          <p className="text-success-text">It answered in {Math.round(trial.result.ms)} ms.</p>
        )}
        {trial.phase === "failed" && <p className="text-danger-text">{trial.message}</p>}
      </div>
    </FormDialog>
  );
}
