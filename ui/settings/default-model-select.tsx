/*
 * Lists the models next to an entry that stands for no choice, and writes what is picked to the
 * setting. The value `UNSET` stays inside the select: picking it clears the setting instead of
 * storing it.
 */
import { isMissingModelRef } from "../client/is-missing-model-ref.ts";
import { Select } from "../kit/select.tsx";
import type { SettingBinding } from "./setting-binding.ts";
import type { RowLabel } from "./setting-row.tsx";

/** A model of text or of media, as far as a choice of the default needs it. */
export interface OfferedModel {
  ref: string;
  displayName: string;
  providerId: string;
  /**
   * When set, the device's name stands in the label where the provider's would.
   */
  personal?: { deviceName: string };
}

export interface DefaultModelSelectProps {
  label: RowLabel;
  setting: SettingBinding<string | undefined>;
  unsetLabel: string;
  models: readonly OfferedModel[];
  providerNames: ReadonlyMap<string, string>;
  disabled?: boolean;
}

/**
 * A model whose `ref` equals this would be taken for no choice.
 */
const UNSET = "unset";

/** Chooses a default model, or leaves the choice open. */
export function DefaultModelSelect({
  label,
  setting,
  unsetLabel,
  models,
  providerNames,
  disabled,
}: DefaultModelSelectProps) {
  const stored = setting.value;
  // Decided once for the whole list, so either each model's label names its place or none does.
  const namesPlace = providerNames.size > 1 || models.some(({ personal }) => personal);
  const placeOf = ({ personal, providerId }: OfferedModel) =>
    personal?.deviceName ?? providerNames.get(providerId) ?? providerId;
  const options = [
    { value: UNSET, label: unsetLabel },
    ...models.map((model) => ({
      value: model.ref,
      label: namesPlace ? `${model.displayName} · ${placeOf(model)}` : model.displayName,
    })),
  ];
  // Keeps a stored model that is no longer offered visible as the current value, so opening the
  // settings doesn't make it look unset.
  if (stored && isMissingModelRef(stored, models))
    options.push({ value: stored, label: `${stored} (unavailable)` });

  return (
    <Select
      {...label}
      variant="field"
      options={options}
      value={stored || UNSET}
      onValueChange={(ref) => (ref === UNSET ? setting.clear() : setting.set(ref))}
      disabled={disabled}
      className="max-w-full"
    />
  );
}
