/*
 * Swaps a button for a small form that adds a model to a provider by its id. The form checks the
 * id against the models it was given, writes a global override that marks the model as manual, and
 * then has the model list fetched again. It closes on success and stays open with the error
 * otherwise.
 */
import { type ModelInfo, modelRef } from "@velmora/protocol/models";
import { Plus } from "lucide-react";
import { type FormEvent, useState } from "react";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { Button } from "../../../kit/button.tsx";
import { TextInput } from "../../../kit/text-input.tsx";

interface AddModelByIdProps {
  providerId: string;
  label: string;
  /**
   * Used only to turn down an id that is listed already.
   */
  models: readonly ModelInfo[];
}

/** For models that a provider answers for but doesn't list. */
export function AddModelById(props: AddModelByIdProps) {
  const [isOpen, setIsOpen] = useState(false);
  // The form is mounted anew each time it opens, so the text and error of an earlier try are gone.
  if (isOpen) return <AddForm {...props} onDone={() => setIsOpen(false)} />;
  return (
    <Button size="sm" variant="ghost" leadingIcon={Plus} onClick={() => setIsOpen(true)}>
      Add model by id
    </Button>
  );
}

function AddForm({
  providerId,
  label,
  models,
  onDone,
}: AddModelByIdProps & { onDone: () => void }) {
  const [text, setText] = useState("");
  const [isSaving, setIsSaving] = useState(false);
  const { error, run } = useActionError();

  const add = async (event: FormEvent) => {
    // Keeps the browser from submitting the form itself and reloading the page.
    event.preventDefault();
    setIsSaving(true);
    const worked = await run(async () => {
      const id = text.trim();
      // Spaces around the id were trimmed already, so " glm-5 " is fine, while "glm 5" and an
      // empty box are refused before anything is sent.
      if (!id || /\s/.test(id)) throw new Error("Enter the id the provider uses, without spaces.");
      // Compares exactly, so an id that differs only in its capitals counts as a new one.
      if (models.some(({ modelId }) => modelId === id))
        throw new Error(`${id} is in the list already.`);
      // A list of keys, not one dotted string, so the dots in an id like "glm-5.3-flash-free"
      // don't split it.
      const path = ["models", "overrides", modelRef(providerId, id), "manual"];
      await rpcClient.call("settings.set", { layer: "global", path, value: true });
      // Comes after the write, or the list could be fetched without the new model. It is awaited,
      // so the form stays in its loading state until then.
      await queryClient.invalidateQueries({ queryKey: queryKeys.models });
    });
    // Runs before onDone, which unmounts the form.
    setIsSaving(false);
    if (worked) onDone();
  };

  return (
    <form noValidate onSubmit={add} className="flex-1">
      <div className="flex flex-wrap gap-2">
        <TextInput
          autoFocus
          aria-label={`Model id to add to ${label}`}
          placeholder="Model id, e.g. glm-5.3-flash-free"
          autoComplete="off"
          spellCheck={false}
          invalid={error !== null}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => {
            if (event.key !== "Escape") return;
            // The settings around it stay open.
            event.stopPropagation();
            // Closes the form without saving, just as Cancel does.
            onDone();
          }}
          className="min-w-40 flex-1 font-mono text-sm"
        />
        <Button onClick={onDone}>Cancel</Button>
        <Button type="submit" variant="primary" loading={isSaving}>
          Add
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
