/*
 * Converts a decision service between its stored config, the text fields of a form and the draft
 * sent to the backend. A form starts from a preset or a config, is checked by validateServiceForm
 * and leaves through serviceDraft. The check and the draft share the same parsing, so what was
 * validated is what gets sent.
 */
import {
  DECISION_SERVICE_PRESETS,
  type DecisionServiceConfig,
  type DecisionServiceDraft,
  type DecisionServicePreset,
} from "@velmora/protocol/decisions";
import { isHttpUrl } from "../providers/validate-provider-form.ts";

/** A decision service as the person typed it. */
export interface ServiceForm {
  preset: DecisionServicePreset;
  name: string;
  address: string;
  /** A new key; a stored one never comes back. */
  apiKey: string;
  models: string;
}

export type ServiceFormErrors = Partial<Record<"name" | "address" | "models", string>>;

export const CUSTOM_SERVICE = "custom";

/**
 * Falls back to the custom preset for an unknown key, then to the first in the list. The cast
 * relies on that list not being empty.
 */
export function presetFor({ preset }: Pick<DecisionServiceConfig, "preset">) {
  const [first] = DECISION_SERVICE_PRESETS;
  const found =
    DECISION_SERVICE_PRESETS.find(({ key }) => key === preset) ??
    DECISION_SERVICE_PRESETS.find(({ key }) => key === CUSTOM_SERVICE);
  return (found ?? first) as DecisionServicePreset;
}

export const serviceFormFromPreset = (preset: DecisionServicePreset): ServiceForm => ({
  preset,
  name: preset.key === CUSTOM_SERVICE ? "" : preset.name,
  address: preset.baseUrl,
  apiKey: "",
  models: (preset.models ?? []).join(", "),
});

export const serviceFormFromConfig = (config: DecisionServiceConfig): ServiceForm => ({
  preset: presetFor(config),
  name: config.name,
  address: config.baseUrl,
  apiKey: "",
  models: (config.models ?? []).join(", "),
});

/**
 * Trims before removing duplicates, so "a, a" gives one name. Blank entries go last, and the order
 * of first mention stays.
 */
export function parseModelList(text: string): string[] {
  const names = text.split(",").map((name) => name.trim());
  return [...new Set(names)].filter(Boolean);
}

export const normalizeServiceAddress = (text: string) =>
  text.trim().replace(/\/+$/, "").replace(/\/v1$/, "");

/**
 * Only wrong fields get a key in the result, so callers can take an empty object for a valid form.
 */
export function validateServiceForm(form: ServiceForm): ServiceFormErrors {
  const errors: ServiceFormErrors = {};
  const name = form.name.trim();
  if (!name) errors.name = "Give it a name.";
  else if (name.length > 80) errors.name = "Up to 80 characters.";
  if (!isHttpUrl(normalizeServiceAddress(form.address)))
    errors.address = "Enter its address, such as https://api.example.com.";
  const models = parseModelList(form.models);
  if (models.length > 50) errors.models = "Up to 50 models.";
  else if (models.some((model) => model.length > 200))
    errors.models = "A model’s name is up to 200 characters.";
  return errors;
}

/** What the backend tests or saves. Without a key it keeps the stored one. */
export function serviceDraft(
  form: ServiceForm,
  existing?: DecisionServiceConfig,
): DecisionServiceDraft {
  const apiKey = form.apiKey.trim();
  const models = parseModelList(form.models);
  // An existing service keeps its type and preset key, even where the form had to fall back to
  // another preset. An empty key or model list is left out rather than sent empty.
  return {
    ...(existing && { id: existing.id }),
    name: form.name.trim(),
    type: existing?.type ?? form.preset.type,
    baseUrl: normalizeServiceAddress(form.address),
    ...(apiKey && { apiKey }),
    ...(models.length > 0 && { models }),
    preset: existing?.preset ?? form.preset.key,
  };
}
