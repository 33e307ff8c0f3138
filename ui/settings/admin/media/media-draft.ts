import {
  IMAGE_PROVIDER_PRESETS,
  type ImageProviderPreset,
  imagePreset,
} from "@velmora/protocol/image-presets";
import type {
  DetectedImageServer,
  ImageProviderConfig,
  ImageProviderDraft,
} from "@velmora/protocol/images";
import { ProviderId } from "@velmora/protocol/models";
import { parseQueueLimit } from "../providers/parse-queue-limit.ts";
import { slugifyId, uniqueId } from "../providers/provider-ids.ts";
import { isHttpUrl } from "../providers/validate-provider-form.ts";

/** A media provider as the person typed it. */
export interface MediaDraft {
  preset: ImageProviderPreset;
  name: string;
  id: string;
  /** While it is false, the id follows the name. */
  idEdited: boolean;
  baseUrl: string;
  /** A new key; a stored one never comes back. */
  apiKey: string;
  /** The text provider whose key is taken. */
  keyFrom?: string;
  parallelRequests: string;
  /** The text provider that runs on the same GPU. */
  sharesGpuWith?: string;
  freeAfterRun: boolean;
  models: readonly string[];
  /** What the form doesn't show. */
  kept: Pick<ImageProviderConfig, "headers" | "enabled" | "workflows">;
}

export type MediaDraftErrors = Partial<
  Record<"name" | "id" | "baseUrl" | "apiKey" | "parallelRequests" | "models", string>
>;

type Taken = ReadonlySet<string>;

/** What a provider was added from; one whose preset is gone counts as the first of its type. */
export function presetOfMediaProvider({
  preset,
  type,
}: Pick<ImageProviderConfig, "preset" | "type">): ImageProviderPreset {
  const found =
    imagePreset(preset) ??
    IMAGE_PROVIDER_PRESETS.find((each) => each.type === type) ??
    IMAGE_PROVIDER_PRESETS.at(-1);
  return found as ImageProviderPreset;
}

export function newMediaDraft(
  preset: ImageProviderPreset,
  taken: Taken,
  { name = preset.label, baseUrl = preset.baseUrl } = {},
): MediaDraft {
  return {
    preset,
    name,
    id: uniqueId(slugifyId(name), taken),
    idEdited: false,
    baseUrl,
    apiKey: "",
    parallelRequests: "",
    freeAfterRun: false,
    models: preset.suggestedModels ?? [],
    kept: { headers: {}, enabled: true },
  };
}

export const draftFromDetectedServer = (found: DetectedImageServer, taken: Taken) =>
  newMediaDraft(presetOfMediaProvider(found), taken, { name: found.label, baseUrl: found.baseUrl });

export function mediaDraftFromConfig(config: ImageProviderConfig): MediaDraft {
  const { name, id, baseUrl, sharesGpuWith, headers, enabled, workflows } = config;
  return {
    preset: presetOfMediaProvider(config),
    name,
    id,
    idEdited: true,
    baseUrl,
    apiKey: "",
    parallelRequests: String(config.parallelRequests ?? ""),
    sharesGpuWith,
    freeAfterRun: config.freeAfterRun ?? false,
    models: config.models ?? [],
    kept: { headers, enabled, ...(workflows && { workflows }) },
  };
}

export const renameMediaDraft = (draft: MediaDraft, name: string, taken: Taken): MediaDraft => ({
  ...draft,
  name,
  id: draft.idEdited ? draft.id : uniqueId(slugifyId(name), taken),
});

/** What the backend tests or saves. With no word of a key it keeps the stored one. */
export function mediaProviderInput(draft: MediaDraft): ImageProviderDraft {
  const { preset, keyFrom, sharesGpuWith } = draft;
  const apiKey = draft.apiKey.trim();
  const parallelRequests = parseQueueLimit(draft.parallelRequests, 64);
  return {
    ...draft.kept,
    id: draft.id,
    type: preset.type,
    preset: preset.id,
    name: draft.name.trim(),
    baseUrl: draft.baseUrl.trim(),
    ...(typeof parallelRequests === "number" && { parallelRequests }),
    ...(sharesGpuWith && { sharesGpuWith }),
    ...(draft.freeAfterRun && { freeAfterRun: true }),
    ...(draft.models.length > 0 && { models: [...draft.models] }),
    ...(keyFrom ? { apiKeyFromProvider: keyFrom } : apiKey && { apiKey }),
  };
}

/** Azure has no list of what somebody deployed there. */
export const needsDeployments = ({ id }: ImageProviderPreset) =>
  id === "azure" || id === "azure-speech";

export function validateMediaDraft(
  draft: MediaDraft,
  at: { taken: Taken; editing: boolean; hasStoredKey: boolean },
): MediaDraftErrors {
  const { preset } = draft;
  const errors: MediaDraftErrors = {};
  if (!draft.name.trim()) errors.name = "Enter a name.";
  if (!ProviderId.safeParse(draft.id).success)
    errors.id = "Use lowercase letters, digits and dashes, starting with a letter or digit.";
  else if (!at.editing && at.taken.has(draft.id))
    errors.id = "Another provider already uses this id.";
  if (!isHttpUrl(draft.baseUrl.trim()))
    errors.baseUrl = "Enter a URL starting with http:// or https://.";
  // Addresses are written in small letters by whatever reads them.
  else if (/your-resource/i.test(draft.baseUrl))
    errors.baseUrl = "Put the name of your resource in place of YOUR-RESOURCE.";
  const hasKey = draft.apiKey.trim() || draft.keyFrom || (at.editing && at.hasStoredKey);
  if (preset.key === "required" && !hasKey) errors.apiKey = `${preset.label} needs an API key.`;
  if (parseQueueLimit(draft.parallelRequests, 64) === "invalid")
    errors.parallelRequests = "Leave empty for automatic, or enter 1 to 64.";
  if (needsDeployments(preset) && draft.models.length === 0)
    errors.models = "Add at least one deployment.";
  return errors;
}
