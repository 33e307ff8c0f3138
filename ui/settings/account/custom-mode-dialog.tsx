/*
 * Edits one custom communication style in a dialog, for a new entry or an existing one. The fields
 * hold a draft; submitting joins it with the entry's id, checks it against the schema and hands
 * the valid result to the caller. Messages from that check appear beside the fields.
 */
import { CUSTOM_PERSONALITY_MAX, CustomPersonality } from "@velmora/protocol/personality";
import { useState } from "react";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Field } from "../../kit/field.tsx";
import { FormDialog } from "../../kit/form-dialog.tsx";
import { TextArea } from "../../kit/text-area.tsx";
import { TextInput } from "../../kit/text-input.tsx";

export interface CustomModeDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * The imported name serves as a type here and as the schema passed to the form below. An empty
   * name makes the dialog speak of adding instead of editing.
   */
  mode: CustomPersonality;
  /** Tells whether it was stored; the dialog closes only then. */
  onSave: (mode: CustomPersonality) => Promise<boolean>;
}

export function CustomModeDialog({ open, onOpenChange, mode, onSave }: CustomModeDialogProps) {
  // Both fields take their starting text on mount only. A different entry passed later doesn't
  // reach them unless the dialog is mounted anew.
  const [name, setName] = useState(mode.name);
  const [instructions, setInstructions] = useState(mode.instructions);
  // Runs with values that passed the schema. When saving reports false the dialog stays open and
  // the draft is kept. An error of the form as a whole has no field of its own, so it shows under
  // the instructions if they have none themselves.
  const form = useValidatedForm(CustomPersonality, {}, async (valid) => {
    if (await onSave(valid)) onOpenChange(false);
  });
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title={mode.name ? "Edit custom mode" : "Add custom mode"}
      description="Communication style only, not a different model or identity. Applies to new conversations; response style stays independent."
      width={520}
      submitLabel="Save mode"
      pending={form.pending}
      onSubmit={form.onSubmit({ id: mode.id, name, instructions })}
    >
      <Field label="Mode name" error={form.errors.name}>
        <TextInput
          autoFocus
          maxLength={80}
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
      </Field>
      <Field
        label="Style instructions"
        description={`Up to ${CUSTOM_PERSONALITY_MAX.toLocaleString()} characters.`}
        error={form.errors.instructions ?? form.errors.form}
      >
        <TextArea
          rows={6}
          maxLength={CUSTOM_PERSONALITY_MAX}
          placeholder="For example: Be a patient tutor. Ask one guiding question at a time."
          value={instructions}
          onChange={(event) => setInstructions(event.target.value)}
        />
      </Field>
    </FormDialog>
  );
}
