/*
 * Converts one model's overrides into what form fields can hold, and back. Empty text and "auto"
 * both stand for no override and come back as undefined. The delicate part is the prompt size,
 * which may be stored as such or only as an older tier, and must survive a form that nobody
 * touched.
 */
import type { PromptSize, PromptTier } from "@velmora/protocol/models";
import type { ModelOverride } from "@velmora/protocol/settings";

/** Stands in lists for no override. */
export const AUTO = "auto" as const;

/** An admin's changes to one model as they typed them. */
export interface OverridesForm {
  /**
   * Numbers are kept as text, so that an empty or half-typed field can be held as it is.
   */
  contextLength: string;
  maxOutputTokens: string;
  temperature: string;
  toolCalling: "auto" | NonNullable<ModelOverride["toolCalling"]>;
  vision: "auto" | "yes" | "no";
  promptTier: "auto" | PromptTier;
  promptSize: "auto" | PromptSize;
  systemPrompt: string;
}

/** What the form changes, in the order in which it is written. */
export const OVERRIDE_FIELDS = [
  "contextLength",
  "maxOutputTokens",
  "temperature",
  "toolCalling",
  "vision",
  "promptTier",
  "promptSize",
  "systemPrompt",
] as const satisfies readonly (keyof ModelOverride)[];

/**
 * Only what the form can edit; fields such as `hidden` and `favorite` are not part of it and so
 * stay as stored.
 */
export type EditedOverrides = Pick<ModelOverride, (typeof OVERRIDE_FIELDS)[number]>;

export function overridesToForm(current: ModelOverride): OverridesForm {
  const { toolCalling, vision, promptTier, systemPrompt } = current;
  return {
    contextLength: String(current.contextLength ?? ""),
    maxOutputTokens: String(current.maxOutputTokens ?? ""),
    temperature: String(current.temperature ?? ""),
    toolCalling: toolCalling ?? AUTO,
    vision: vision === undefined ? AUTO : vision ? "yes" : "no",
    promptTier: promptTier ?? AUTO,
    promptSize: effectivePromptSize(current),
    systemPrompt: systemPrompt ?? "",
  };
}

/** Older versions chose between two tiers. */
export function effectivePromptSize({
  promptSize,
  promptTier,
}: ModelOverride): "auto" | PromptSize {
  // A stored size wins over a tier. The tier "compact" alone counts as "light", "full" as
  // "standard".
  if (promptSize) return promptSize;
  if (!promptTier) return AUTO;
  return promptTier === "compact" ? "light" : "standard";
}

/** `hasSizes`: the server knows prompt sizes, not only tiers. */
export function formToOverrides(
  form: OverridesForm,
  current: ModelOverride,
  hasSizes: boolean,
): EditedOverrides {
  // Compares with what the form showed at first, not with the stored size. With only the tier
  // "compact" stored the form shows "light": left so, the tier stays and no size is written;
  // changed to "max", the tier goes and the size takes its place.
  const keepsSize = form.promptSize === effectivePromptSize(current);
  return {
    contextLength: numberOf(form.contextLength),
    maxOutputTokens: numberOf(form.maxOutputTokens),
    temperature: numberOf(form.temperature),
    toolCalling: chosen(form.toolCalling),
    vision: form.vision === AUTO ? undefined : form.vision === "yes",
    ...(hasSizes
      ? {
          promptTier: keepsSize ? current.promptTier : undefined,
          promptSize: keepsSize ? current.promptSize : chosen(form.promptSize),
        }
      : { promptTier: chosen(form.promptTier), promptSize: current.promptSize }),
    systemPrompt: form.systemPrompt.trim() || undefined,
  };
}

/**
 * Blank text has to be caught first, as Number(" ") is 0. A typed "0" stays 0, and text that isn't
 * a number becomes NaN, which is left to the caller's check.
 */
const numberOf = (text: string) => (text.trim() ? Number(text) : undefined);

const chosen = <Value extends string>(value: "auto" | Value) =>
  value === AUTO ? undefined : (value as Value);
