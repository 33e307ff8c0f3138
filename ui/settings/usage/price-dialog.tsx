/*
 * Adds or edits the price of one model. The fields keep their raw text in form state; on submit
 * PRICE_FORM_SCHEMA checks and converts it, priceOf builds the price, and the setting is saved
 * with it. With a model given the picker is locked to that model, and without one it offers the
 * models that have no price yet.
 */
import type { Price } from "@velmora/protocol/settings";
import { useState } from "react";
import { useModels } from "../../client/model-queries.ts";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Combobox } from "../../kit/combobox.tsx";
import { Field } from "../../kit/field.tsx";
import { FormDialog } from "../../kit/form-dialog.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import type { SettingBinding } from "../setting-binding.ts";
import { longContextText } from "./long-context-text.ts";
import { PRICE_FORM_SCHEMA, priceFormOf, priceOf } from "./price-form.ts";
import type { ModelKey } from "./usage-by-model.ts";
import { useModelNames } from "./use-model-names.ts";

interface PriceDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  setting: SettingBinding<Readonly<Record<string, Price>> | undefined>;
  /** The model whose price is edited; null to choose one. */
  model: ModelKey | null;
}

/**
 * Each name is a key of both the form state and the errors, which ties a field to its text and its
 * message. Input and output are required; an empty cache price is allowed, as its placeholder
 * tells.
 */
const prices = [
  { name: "input", label: "Input", placeholder: "0.00" },
  { name: "output", label: "Output", placeholder: "0.00" },
  { name: "cacheRead", label: "Cache read", placeholder: "As input" },
  { name: "cacheWrite", label: "Cache write", placeholder: "As input" },
] as const;

export function PriceDialog({ open, onOpenChange, setting, model }: PriceDialogProps) {
  const known = setting.value ?? {};
  const before = model ? known[model.ref] : undefined;
  // The initializer runs only on mount, so a later change of model or of the stored price doesn't
  // reach the fields. To show another model the dialog has to be mounted anew, which a changed key
  // from the caller does.
  const [form, setForm] = useState(() => priceFormOf(model?.ref ?? null, before));
  const { data: models = [] } = useModels();
  const namesOf = useModelNames();
  const { errors, pending, onSubmit } = useValidatedForm(PRICE_FORM_SCHEMA, {}, async (values) => {
    // The whole record is written, so the other prices are spread in first and the entry for this
    // model then replaces its old one. Passing before keeps the prices for long requests.
    const saved = await setting.set({ ...known, [values.model]: priceOf(values, before) });
    // When saving fails the dialog stays open with the typed text, and setting.error is shown in
    // it.
    if (saved) onOpenChange(false);
  });

  // An edited model is its own only choice, so it has an option even if useModels doesn't list it.
  // When adding, priced models are left out, so an existing price isn't overwritten by way of this
  // list.
  const choices = model ? [model] : models.filter(({ ref }) => !(ref in known));
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title={model ? "Edit price" : "Add price"}
      description="Dollars per million tokens. Requests made from now on use it."
      submitLabel="Save"
      pending={pending}
      onSubmit={onSubmit(form)}
      error={setting.error}
    >
      <Field label="Model" error={errors.model}>
        <Combobox
          options={choices.map(({ ref, providerId, modelId }) => {
            const names = namesOf(providerId, modelId);
            return { value: ref, label: `${names.model} · ${names.provider}` };
          })}
          value={form.model || null}
          onValueChange={(ref) => setForm({ ...form, model: ref })}
          placeholder="Type to search models"
          empty="No model matches."
          disabled={model !== null}
        />
      </Field>
      <div className="grid grid-cols-2 gap-4">
        {prices.map(({ name, label, placeholder }) => (
          <Field key={name} label={label} error={errors[name]}>
            <TextInput
              inputMode="decimal"
              placeholder={placeholder}
              value={form[name]}
              onChange={(event) => setForm({ ...form, [name]: event.target.value })}
            />
          </Field>
        ))}
      </div>
      {before?.longContext && (
        <p className="text-sm text-muted">{longContextText(before.longContext)}. This stays.</p>
      )}
    </FormDialog>
  );
}
