/*
 * Edits the name and mapping of one workflow in local state and hands a validated copy to the
 * caller on save. The choices for each field come from the workflow's graph, which isn't changed
 * here. The form closes itself through onDone only after onSave has succeeded, so a failed save
 * leaves everything as it was typed.
 */
import { ImageWorkflow } from "@velmora/protocol/images";
import { type FormEvent, useMemo, useState } from "react";
import { useActionError } from "../../../../client/use-action-error.ts";
import { Button } from "../../../../kit/button.tsx";
import { DialogClose, DialogFooter } from "../../../../kit/dialog.tsx";
import { Field } from "../../../../kit/field.tsx";
import { Select } from "../../../../kit/select.tsx";
import { TextInput } from "../../../../kit/text-input.tsx";
import {
  inputChoices,
  inputKey,
  listGraphInputs,
  type MappedField,
  NOT_USED,
  parseInputKey,
  workflowFields,
} from "./workflow-inputs.ts";

interface WorkflowMappingFormProps {
  workflow: ImageWorkflow;
  onSave: (workflow: ImageWorkflow) => Promise<void>;
  onDone: () => void;
}

/**
 * Partial because any field can be set to "Not used" while editing, even the prompt, which has to
 * be there on saving. It hides the built-in Map in this module.
 */
type Map = Partial<ImageWorkflow["map"]>;

/** Says which inputs of a workflow take what the app knows of a picture. */
export function WorkflowMappingForm({ workflow, onSave, onDone }: WorkflowMappingFormProps) {
  const { graph } = workflow;
  const [name, setName] = useState(workflow.name);
  // The props only seed the state on mounting. Another workflow needs a new key on this component,
  // or the old name and mapping would stay.
  const [map, setMap] = useState<Map>(workflow.map);
  const [isSaving, setIsSaving] = useState(false);
  const { error, run } = useActionError();
  // Walks and sorts the whole graph, so it isn't repeated for each letter typed into the name.
  const inputs = useMemo(() => listGraphInputs(graph), [graph]);

  const choose = (key: MappedField["key"], choice: string) => {
    // Takes the field out altogether, so that an unused one is missing from the map instead of
    // being there as undefined.
    const { [key]: _, ...rest } = map;
    setMap(choice === NOT_USED ? rest : { ...rest, [key]: parseInputKey(choice) });
  };
  const save = async (event: FormEvent) => {
    event.preventDefault();
    // Enter can submit the form again while a save is still under way.
    if (isSaving) return;
    setIsSaving(true);
    const worked = await run(async () => {
      // Starts from the whole workflow so that its id and graph are kept; output stays too, since
      // it is part of the map the state began with.
      const edited = ImageWorkflow.safeParse({ ...workflow, name: name.trim(), map });
      if (!edited.success)
        throw new Error(name.trim() ? "Choose which input takes the prompt." : "Enter a name.");
      // Awaited inside run, so that a refusal by the server counts as a failure and the form stays
      // open.
      await onSave(edited.data);
    });
    setIsSaving(false);
    if (worked) onDone();
  };

  return (
    <form noValidate onSubmit={save}>
      <div className="flex flex-col gap-4">
        <Field label="Name">
          <TextInput
            maxLength={100}
            value={name}
            onChange={(event) => setName(event.target.value)}
          />
        </Field>
        <div className="grid grid-cols-2 gap-x-3 gap-y-4 narrow:grid-cols-1">
          {workflowFields(workflow).map(({ key, label, kind }) => {
            // Undefined for an unmapped field, which the select shows as "Not used".
            const current = map[key];
            return (
              <Field key={key} label={label}>
                <Select
                  variant="field"
                  options={inputChoices(inputs, kind, current)}
                  value={current ? inputKey(current) : NOT_USED}
                  onValueChange={(choice) => choose(key, choice)}
                />
              </Field>
            );
          })}
        </div>
        {error && (
          <p role="alert" className="text-sm text-danger-text">
            {error}
          </p>
        )}
      </div>
      <DialogFooter>
        <Button variant="ghost" onClick={onDone} className="mr-auto">
          Back
        </Button>
        <DialogClose render={<Button>Cancel</Button>} />
        <Button type="submit" variant="primary" loading={isSaving}>
          Save
        </Button>
      </DialogFooter>
    </form>
  );
}
