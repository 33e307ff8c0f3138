/*
 * A form for an admin's overrides of one model. The stored overrides become form text when the
 * dialog mounts, edits stay in local state, and saving turns them back, checks them against the
 * ModelOverride schema and writes only the fields that differ. The dialog closes when all writes
 * worked and stays open with an error otherwise. Whether it offers prompt sizes or the older tiers
 * depends on what the server reports for the model.
 */
import {
  type ModelInfo,
  PROMPT_SIZE_LABELS,
  type PromptSize,
  type PromptTier,
} from "@velmora/protocol/models";
import { ModelOverride } from "@velmora/protocol/settings";
import { useState } from "react";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { Field } from "../../../kit/field.tsx";
import { FormDialog } from "../../../kit/form-dialog.tsx";
import { Select } from "../../../kit/select.tsx";
import { TextArea } from "../../../kit/text-area.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import {
  AUTO,
  formToOverrides,
  OVERRIDE_FIELDS,
  type OverridesForm,
  overridesToForm,
} from "./overrides-form.ts";

/**
 * AUTO is a choice in the list only; formToOverrides turns it into undefined, so "auto" is never
 * written as a setting.
 */
const toolCallingOptions = [
  { value: AUTO, label: "Automatic" },
  { value: "native", label: "Native" },
  { value: "prompted", label: "Prompted" },
  { value: "none", label: "None" },
] as const;

/**
 * The list works with strings, while the setting is a boolean: "yes" is saved as true and "no" as
 * false.
 */
const visionOptions = [
  { value: AUTO, label: "Automatic" },
  { value: "yes", label: "Supported" },
  { value: "no", label: "Not supported" },
] as const;

const promptTierOptions = [
  { value: AUTO, label: "Automatic" },
  { value: "full", label: "Full" },
  { value: "compact", label: "Compact" },
] as const;

/**
 * Shown below the field for the size now selected, so it changes before anything is saved.
 */
const promptSizeDescriptions: Record<"auto" | PromptSize, string> = {
  auto: "Velmora picks the size that fits this model.",
  light: "The rules only. Saves tokens and leaves room in a small context window.",
  standard: "The rules, each with its reason.",
  max: "Standard plus long guides with worked examples, about 15,000 tokens. Worth it where the prompt is cached.",
};

/**
 * Keyed by the field's name in ModelOverride, since the schema's issues are matched to it by the
 * first part of their path.
 */
const problems: Partial<Record<string, string>> = {
  contextLength: "Enter a whole number of tokens.",
  maxOutputTokens: "Enter a whole number of tokens.",
  temperature: "Enter a number from 0 to 2.",
  systemPrompt: "Keep it under 20,000 characters.",
};

interface ModelOverridesDialogProps {
  model: ModelInfo;
  /**
   * What is stored now. It fills the form and is also what saving compares with.
   */
  current: ModelOverride;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** Sets right what was found out about a model. Needs a new `key` at each opening. */
export function ModelOverridesDialog(props: ModelOverridesDialogProps) {
  const { model, current, open, onOpenChange } = props;
  // Read at mount only: a later change of `current` doesn't reach the form, which is why each
  // opening needs a new key.
  const [form, setForm] = useState(() => overridesToForm(current));
  const [errors, setErrors] = useState<Partial<Record<string, string>>>({});
  const [isSaving, setIsSaving] = useState(false);
  const { error, run } = useActionError();
  // A server that knows only tiers sends no prompt size. This picks the field on show and also
  // which of the two settings formToOverrides may change.
  const hasSizes = model.promptSize !== undefined;
  // Starts from the form of this render, so changes to several fields belong in one call; a second
  // call in the same event would drop the first.
  const set = (part: Partial<OverridesForm>) => setForm({ ...form, ...part });

  const save = async () => {
    const edited = formToOverrides(form, current, hasSizes);
    const checked = ModelOverride.safeParse(edited);
    // The first part of the path is the field, also where an issue lies deeper inside it. An input
    // like "abc" arrives here as NaN, not as text.
    const wrong = checked.error?.issues.map(({ path }) => String(path[0])) ?? [];
    // Built anew at each attempt, so the message of a field that has been put right goes away.
    // Fields without a text of their own get an empty one.
    setErrors(Object.fromEntries(wrong.map((field) => [field, problems[field] ?? ""])));
    // Nothing has been written at this point, so a wrong field holds back the right ones as well.
    if (!checked.success) return;
    setIsSaving(true);
    const worked = await run(async () => {
      // One write after the other, in the order of the list. A call that fails ends the loop: the
      // fields before it are already stored, those after it are not.
      for (const field of OVERRIDE_FIELDS) {
        const value = edited[field];
        // Leaves untouched fields alone. With 8192 stored and "8192" in the field, both sides are
        // the number 8192 and no call is made.
        if (value === current[field]) continue;
        const path = ["models", "overrides", model.ref, field];
        // An emptied field is reset, not set to undefined, so the detected value applies again.
        if (value === undefined) await rpcClient.call("settings.reset", { layer: "global", path });
        else await rpcClient.call("settings.set", { layer: "global", path, value });
      }
    });
    // Comes before the check of the result, so that the form can be sent again after a failure.
    setIsSaving(false);
    if (worked) onOpenChange(false);
  };

  // Shared by the three number fields, whose text stays as typed until it is saved; a half-typed
  // "0." therefore survives.
  const text = (field: "contextLength" | "maxOutputTokens" | "temperature") => ({
    value: form[field],
    onChange: (event: { target: { value: string } }) => set({ [field]: event.target.value }),
  });

  // A number field's placeholder says "Automatic" while an override is stored, for the admin who
  // empties it; without one it shows the model's own value.
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      width={560}
      title={model.displayName}
      description="Override what Velmora detected about this model, or give it a system prompt of its own. Empty fields keep the detected value."
      submitLabel="Save"
      pending={isSaving}
      onSubmit={save}
      error={error}
    >
      <div className="grid grid-cols-2 gap-x-3 gap-y-4 narrow:grid-cols-1">
        <Field label="Context length" error={errors.contextLength}>
          <TextInput
            inputMode="numeric"
            placeholder={current.contextLength ? "Automatic" : String(model.contextLength)}
            {...text("contextLength")}
          />
        </Field>
        <Field label="Max output" error={errors.maxOutputTokens}>
          <TextInput
            inputMode="numeric"
            placeholder={current.maxOutputTokens ? "Automatic" : String(model.maxOutput)}
            {...text("maxOutputTokens")}
          />
        </Field>
        <Field label="Temperature" error={errors.temperature}>
          <TextInput inputMode="decimal" placeholder="Default" {...text("temperature")} />
        </Field>
        <Field label="Tool calling">
          <Select<OverridesForm["toolCalling"]>
            variant="field"
            options={toolCallingOptions}
            value={form.toolCalling}
            onValueChange={(toolCalling) => set({ toolCalling })}
          />
        </Field>
        <Field label="Vision">
          <Select<OverridesForm["vision"]>
            variant="field"
            options={visionOptions}
            value={form.vision}
            onValueChange={(vision) => set({ vision })}
          />
        </Field>
        {hasSizes ? (
          <Field label="Prompt size" description={promptSizeDescriptions[form.promptSize]}>
            <Select<"auto" | PromptSize>
              variant="field"
              options={promptSizeOptions(model.promptSizeAuto)}
              value={form.promptSize}
              onValueChange={(promptSize) => set({ promptSize })}
            />
          </Field>
        ) : (
          <Field label="Prompt tier">
            <Select<"auto" | PromptTier>
              variant="field"
              options={promptTierOptions}
              value={form.promptTier}
              onValueChange={(promptTier) => set({ promptTier })}
            />
          </Field>
        )}
      </div>
      <Field
        label="System prompt"
        description="Added after Velmora's own prompt whenever this model is used, in every mode. Only admins can see it."
        error={errors.systemPrompt}
      >
        <TextArea
          rows={5}
          placeholder="For example: Answer in British English."
          value={form.systemPrompt}
          onChange={(event) => set({ systemPrompt: event.target.value })}
        />
      </Field>
      <p className="text-sm text-muted">
        Prompted tool calling describes tools in the prompt for models without native support.{" "}
        {hasSizes
          ? "The prompt size is how much guidance Velmora sends the model with every chat."
          : "The compact prompt tier suits smaller local models."}
      </p>
    </FormDialog>
  );
}

/**
 * Names the size that Velmora would pick, if the server sent it, so that an admin sees what
 * "Automatic" comes to for this model.
 */
const promptSizeOptions = (automatic: PromptSize | undefined) => [
  { value: AUTO, label: automatic ? `Automatic (${PROMPT_SIZE_LABELS[automatic]})` : "Automatic" },
  ...(["light", "standard", "max"] as const).map((value) => ({
    value,
    label: PROMPT_SIZE_LABELS[value],
  })),
];
