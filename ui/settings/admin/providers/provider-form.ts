/*
 * Converts a provider between its saved settings, the text form a person edits and the draft sent
 * to the backend. A form starts from a bare type, a preset, a detected server or a saved config,
 * and `toProviderDraft` turns it back by trimming texts and parsing numbers. That last step
 * reports no errors, so the form has to be validated before.
 */
import { DEFAULT_BASE_URLS, PROVIDER_LABELS, type ProviderType } from "@velmora/protocol/models";
import {
  PROVIDER_PRESETS,
  type ProviderPresetId,
  presetOf,
} from "@velmora/protocol/provider-presets";
import type { DetectedProvider, ProviderDraft } from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { parseQueueLimit } from "./parse-queue-limit.ts";
import { slugifyId, uniqueId } from "./provider-ids.ts";

export interface HeaderRow {
  name: string;
  value: string;
}

/** A provider as the person typed it. */
export interface ProviderForm {
  type: ProviderType;
  preset?: ProviderPresetId;
  name: string;
  id: string;
  /** While it is false, the id follows the name. */
  idEdited: boolean;
  baseUrl: string;
  /** A new key; a stored one never comes back. */
  apiKey: string;
  apiKeyFromEnv?: string;
  headers: readonly HeaderRow[];
  enabled: boolean;
  parallelRequests: string;
  modelsAtOnce: string;
  /** In units of 10⁹ bytes, as graphics cards are sold; what is saved counts in GiB. */
  vramGB: string;
}

type Taken = ReadonlySet<string>;
/**
 * What a preset or a detected server already knows; the type's defaults fill the rest.
 */
type Given = Partial<Pick<ProviderForm, "name" | "baseUrl" | "apiKeyFromEnv">>;

/**
 * The id comes from the name and steps aside for those in use: "LM Studio" gives "lm-studio", or
 * "lm-studio-2" if that is taken.
 */
export function newProviderForm(type: ProviderType, taken: Taken, given: Given = {}): ProviderForm {
  const name = given.name ?? PROVIDER_LABELS[type];
  return {
    type,
    name,
    id: uniqueId(slugifyId(name), taken),
    idEdited: false,
    baseUrl: given.baseUrl ?? DEFAULT_BASE_URLS[type],
    apiKey: "",
    ...(given.apiKeyFromEnv && { apiKeyFromEnv: given.apiKeyFromEnv }),
    headers: [],
    enabled: true,
    parallelRequests: "",
    modelsAtOnce: "",
    vramGB: "",
  };
}

export function presetForm(
  { id, name, baseUrl }: (typeof PROVIDER_PRESETS)[number],
  taken: Taken,
): ProviderForm {
  return { ...newProviderForm("openai-compatible", taken, { name, baseUrl }), preset: id };
}

export function detectedForm(found: DetectedProvider, taken: Taken): ProviderForm {
  const { type, label, baseUrl, envVar } = found;
  return newProviderForm(type, taken, { name: label, baseUrl, apiKeyFromEnv: envVar });
}

/**
 * A card typed as 24 GB is 24 × 10⁹ bytes and is saved as about 22.35 GiB; `formFromConfig`
 * converts the other way.
 */
const bytesPerGB = 1e9;
const bytesPerGiB = 1024 ** 3;

/**
 * The preset isn't read from the config but found again from the base URL. `idEdited` starts true
 * so that renaming a saved provider leaves its id alone.
 */
export function formFromConfig(config: ProviderConfig): ProviderForm {
  const { type, name, id, baseUrl, enabled, vramGiB } = config;
  return {
    type,
    preset: type === "openai-compatible" ? presetOf(baseUrl) : undefined,
    name,
    id,
    idEdited: true,
    baseUrl,
    apiKey: "",
    headers: Object.entries(config.headers).map(([name, value]) => ({ name, value })),
    enabled,
    parallelRequests: String(config.parallelRequests ?? ""),
    modelsAtOnce: String(config.modelsAtOnce ?? ""),
    vramGB: vramGiB === undefined ? "" : String((vramGiB * bytesPerGiB) / bytesPerGB),
  };
}

export function renameProviderForm(form: ProviderForm, name: string, taken: Taken): ProviderForm {
  return { ...form, name, id: form.idEdited ? form.id : uniqueId(slugifyId(name), taken) };
}

const typesWithKey: readonly ProviderType[] = ["anthropic", "openai", "mistral", "mistral-vibe"];

/**
 * Presets have the type "openai-compatible", which isn't in the list above, so they are checked on
 * their own.
 */
export const formNeedsKey = ({ type, preset }: ProviderForm) =>
  preset !== undefined || typesWithKey.includes(type);

export const providerFormLabel = ({ type, preset }: ProviderForm) =>
  PROVIDER_PRESETS.find(({ id }) => id === preset)?.name ?? PROVIDER_LABELS[type];

/**
 * An environment variable wins over a typed key.
 */
export function toProviderDraft(form: ProviderForm): ProviderDraft {
  const { id, type, enabled, apiKeyFromEnv } = form;
  const apiKey = form.apiKey.trim();
  const vramGB = form.vramGB.trim();
  // "automatic" and "invalid" are both left out of the draft below, so a typo such as "abc" would
  // pass for automatic if validation hadn't caught it. The highest values accepted are 64 requests
  // and 16 models.
  const parallelRequests = parseQueueLimit(form.parallelRequests, 64);
  const modelsAtOnce = parseQueueLimit(form.modelsAtOnce, 16);
  // Names are trimmed but values are sent as typed. Rows without a name are dropped below, and of
  // two rows with the same name the later one wins.
  const headers = form.headers.map(({ name, value }) => [name.trim(), value] as const);
  return {
    id,
    type,
    enabled,
    name: form.name.trim(),
    baseUrl: form.baseUrl.trim(),
    headers: Object.fromEntries(headers.filter(([name]) => name)),
    ...(vramGB && { vramGiB: (Number(vramGB) * bytesPerGB) / bytesPerGiB }),
    ...(typeof parallelRequests === "number" && { parallelRequests }),
    ...(typeof modelsAtOnce === "number" && { modelsAtOnce }),
    // With neither, the backend keeps the stored key.
    ...(apiKeyFromEnv ? { apiKeyFromEnv } : apiKey && { apiKey }),
  };
}

/** The service makes the key itself. */
export function openRouterDraft(form: ProviderForm): ProviderDraft {
  return toProviderDraft({ ...form, apiKey: "", apiKeyFromEnv: undefined });
}
