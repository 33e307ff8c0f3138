import { z } from "zod";
import { SERVICES } from "./build.ts";

// ---- Providers ----

export const ProviderType = z.enum([
  "ollama",
  "llamacpp",
  "anthropic",
  "openai",
  "openai-compatible",
  "chatgpt",
  "copilot",
  "claude-code",
  "shared",
  "mistral",
  "mistral-vibe",
]);
export type ProviderType = z.infer<typeof ProviderType>;

export const PROVIDER_LABELS: Readonly<Record<ProviderType, string>> = {
  ollama: "Ollama",
  llamacpp: "llama.cpp",
  anthropic: "Anthropic",
  openai: "OpenAI",
  "openai-compatible": "OpenAI-compatible",
  chatgpt: "ChatGPT Plan",
  copilot: "GitHub Copilot",
  "claude-code": "Claude Plan",
  shared: "Shared with you",
  mistral: "Mistral",
  "mistral-vibe": "Mistral Vibe",
};

/** Filled into a new provider; the local ones are also where running servers are looked for. */
export const DEFAULT_BASE_URLS: Readonly<Record<ProviderType, string>> = {
  ollama: "http://localhost:11434",
  llamacpp: "http://localhost:8080",
  anthropic: SERVICES.anthropic.api,
  openai: SERVICES.openAi.api,
  "openai-compatible": "http://localhost:1234/v1",
  chatgpt: SERVICES.chatGpt.api,
  copilot: SERVICES.copilot.api,
  // These two are markers that nobody calls: a local program and the relay do the work.
  "claude-code": "claude-code://local",
  shared: "velmora-share://relay",
  mistral: SERVICES.mistral.api,
  "mistral-vibe": SERVICES.mistral.api,
};

/** Types that older versions offered. Their providers are dropped when settings are read. */
export const RETIRED_PROVIDER_TYPES: readonly string[] = ["chatgpt-chat"];

/** Where people make the keys of the two Mistral providers. */
export const MISTRAL_KEYS_URL = SERVICES.mistral.keys;
export const MISTRAL_VIBE_URL = SERVICES.mistral.vibeKeys;

export const ProviderId = z
  .string()
  .regex(/^[a-z0-9][a-z0-9-]{0,47}$/, "lowercase letters, digits and dashes");
export type ProviderId = z.infer<typeof ProviderId>;

const personalProviderForm = /^u-[a-z0-9]{10}$/;

/**
 * The id of a person's own model or media server. It also fits `ProviderId`: only its form tells
 * the two apart, so no configured provider may have an id like it.
 */
export const PersonalProviderId = z
  .string()
  .regex(personalProviderForm, "u- and ten lowercase letters or digits");
export type PersonalProviderId = z.infer<typeof PersonalProviderId>;

export function isPersonalProviderId(id: string): boolean {
  return personalProviderForm.test(id);
}

export function newPersonalProviderId(): PersonalProviderId {
  const alphabet = "abcdefghijklmnopqrstuvwxyz0123456789";
  const bytes = crypto.getRandomValues(new Uint8Array(10));
  return `u-${Array.from(bytes, (byte) => alphabet.charAt(byte % alphabet.length)).join("")}`;
}

export const PersonalProviderType = ProviderType.extract([
  "ollama",
  "llamacpp",
  "openai-compatible",
]);
export type PersonalProviderType = z.infer<typeof PersonalProviderType>;

/** A model server found on the ports of a person's own computer. */
export const LocalServer = z.object({
  type: PersonalProviderType,
  baseUrl: z.string(),
  label: z.string(),
});
export type LocalServer = z.infer<typeof LocalServer>;

// ---- Models ----

/** Names a model across providers. A model id may hold slashes, a provider id never does. */
export function modelRef(providerId: string, modelId: string): string {
  return `${providerId}/${modelId}`;
}

export function parseModelRef(ref: string): { providerId: string; modelId: string } | null {
  const slash = ref.indexOf("/");
  if (slash <= 0 || slash === ref.length - 1) return null;
  return { providerId: ref.slice(0, slash), modelId: ref.slice(slash + 1) };
}

/** `prompted`: the prompt describes the tools, and calls are read out of the reply's text. */
export const ToolSupport = z.enum(["native", "prompted", "none"]);
export type ToolSupport = z.infer<typeof ToolSupport>;

/** What a request may say about thinking: nothing, on or off, a named level, or a token budget. */
export const ReasoningSupport = z.enum(["none", "toggle", "effort", "budget"]);
export type ReasoningSupport = z.infer<typeof ReasoningSupport>;

export const Capabilities = z.object({
  tools: ToolSupport,
  vision: z.boolean(),
  pdf: z.boolean(),
  reasoning: ReasoningSupport,
  /** The API caches the beginnings of prompts. */
  caching: z.boolean(),
});
export type Capabilities = z.infer<typeof Capabilities>;

/** From the lowest level up; levels are compared by their place here. */
export const Effort = z.enum(["low", "medium", "high", "xhigh", "max", "ultracode"]);
export type Effort = z.infer<typeof Effort>;

/** The family of system-prompt templates that a model gets. */
export const PromptTier = z.enum(["full", "compact"]);
export type PromptTier = z.infer<typeof PromptTier>;

export const PromptSize = z.enum(["light", "standard", "max"]);
export type PromptSize = z.infer<typeof PromptSize>;

export const PROMPT_SIZE_LABELS: Readonly<Record<PromptSize, string>> = {
  light: "Light",
  standard: "Standard",
  max: "Max",
};

export function tierOfSize(size: PromptSize): PromptTier {
  return size === "light" ? "compact" : "full";
}

const positive = z.number().positive();
const positiveInt = z.int().positive();

/** What the memory that a model's context takes is worked out from. Kept for when its server is away. */
export const ContextEstimate = z.object({
  modelBytes: positive,
  /** The part of `modelBytes` in system memory, which the budget doesn't cover. */
  hostBytes: positive.optional(),
  metadata: z.object({
    trainedContext: positive,
    /** Only those that keep a key-value cache. */
    layers: positive,
    kvHeads: positive,
    keyLength: positive,
    valueLength: positive,
    /** For the whole model; replaces the product of the four figures above. */
    kvBytesPerToken: positive.optional(),
    /** Sliding-window layers: their cost doesn't grow with the context. */
    window: z.object({ size: positive, kvBytesPerToken: positive }).optional(),
    /** Recurrent state of each request. */
    stateBytes: positive.optional(),
  }),
});
export type ContextEstimate = z.infer<typeof ContextEstimate>;

/** Why a model has no `ContextEstimate`. */
export const ContextUnsized = z.object({
  reason: z.enum(["architecture", "size", "metadata"]),
  architecture: z.string().optional(),
});
export type ContextUnsized = z.infer<typeof ContextUnsized>;

/** Where the fitting of a model's context into its provider's memory budget stands. */
export const ContextCalculation = z.object({
  state: z.enum([
    "calculated",
    "too-large",
    "unsupported",
    "unknown-size",
    "not-applicable",
    "pending",
  ]),
  detail: z.string().optional(),
});
export type ContextCalculation = z.infer<typeof ContextCalculation>;

/** A stop that the provider fixes for the effort control. Sessions store its `effort`. */
export const EffortStop = z.object({
  effort: Effort.exclude(["ultracode"]),
  label: z.string(),
  help: z.string().optional(),
  warning: z.string().optional(),
  /** Only the look of the last stop. */
  featured: z.boolean().optional(),
});
export type EffortStop = z.infer<typeof EffortStop>;

export const ModelInfo = z.object({
  ref: z.string(),
  providerId: z.string(),
  modelId: z.string(),
  displayName: z.string(),
  contextLength: positiveInt,
  maxOutput: positiveInt,
  contextEstimate: ContextEstimate.optional(),
  contextUnsized: ContextUnsized.optional(),
  calculatedContextLength: positiveInt.optional(),
  /** Only models of a provider with a memory budget have it. */
  calculation: ContextCalculation.optional(),
  capabilities: Capabilities,
  tier: PromptTier,
  promptSize: PromptSize.optional(),
  /** What the automatic choice is, also when an admin chose otherwise. */
  promptSizeAuto: PromptSize.optional(),
  source: z.enum(["detected", "catalog", "default", "override"]),
  /** As the API names them, so not all need be levels of ours. */
  effortLevels: z.array(z.string()).optional(),
  recommendedEffort: z.object({ chat: Effort, work: Effort, code: Effort }).optional(),
  /** From the lowest up; they replace the usual scale. */
  effortStops: z.array(EffortStop).optional(),
  free: z.boolean().optional(),
  hidden: z.boolean(),
  favorite: z.boolean(),
  order: z.number(),
  manual: z.boolean().optional(),
  temperature: z.number().min(0).max(2).optional(),
  /** The person's computer that runs the model. An exclusive one is used on that device only. */
  personal: z
    .object({ deviceId: z.string(), deviceName: z.string(), exclusive: z.boolean().optional() })
    .optional(),
  /** False while the computer of a personal model is away. */
  available: z.boolean().optional(),
});
export type ModelInfo = z.infer<typeof ModelInfo>;

// ---- Subscription plans ----

/** How much of a plan's allowance is used, as the service reports it. */
export const PlanUsage = z.object({
  /** More than 100 when use beyond the allowance is billed. */
  usedPercent: z.number().min(0),
  resetsAt: z.number().nullable(),
  plan: z.string().optional(),
  overage: z.boolean().optional(),
});
export type PlanUsage = z.infer<typeof PlanUsage>;

export function chatGptPlanLabel(plan: string): string {
  const id = plan.toLowerCase();
  if (id === "prolite" || id === "pro_lite") return "Pro 100";
  if (id === "pro") return "Pro 200";
  if (id === "promax" || id === "pro_max") return "Pro 500";
  const numbered = /^pro[_-]?(100|200|500)$/.exec(id);
  return numbered ? `Pro ${numbered[1]}` : plan.charAt(0).toUpperCase() + plan.slice(1);
}

/** The Claude Code program on the backend's machine, and the caller's sign-in in it. */
export const ClaudeCodeStatus = z.object({
  installed: z.boolean(),
  version: z.string().optional(),
  /** Present during the download: the fraction received, null while the size isn't known. */
  installing: z.number().nullable().optional(),
  signedIn: z.boolean(),
  account: z.object({ email: z.string().optional(), plan: z.string().optional() }).optional(),
  /** Present during a sign-in, with the page's address once the program has told it. */
  signingIn: z.object({ url: z.string().optional() }).optional(),
  error: z.string().optional(),
  /** On a server everybody connects a plan of their own. */
  perPerson: z.boolean(),
});
export type ClaudeCodeStatus = z.infer<typeof ClaudeCodeStatus>;

// ---- Health ----

/** The last check of a text or media provider. */
export const ProviderStatus = z.object({
  providerId: z.string(),
  ok: z.boolean(),
  latencyMs: z.number().nullable(),
  version: z.string().optional(),
  modelCount: z.int().min(0),
  warnings: z.array(z.string()),
  error: z.string().optional(),
  /** 0 for a provider that was never checked. */
  checkedAt: z.number(),
  /** What its server is given at once; no limit of models is null. */
  queue: z.object({ parallel: positiveInt, modelsAtOnce: positiveInt.nullable() }).optional(),
});
export type ProviderStatus = z.infer<typeof ProviderStatus>;

// ---- Sharing a provider with somebody on another installation ----

export const SHAREABLE_PROVIDER_TYPES: readonly ProviderType[] = [
  "anthropic",
  "openai",
  "openai-compatible",
  "mistral",
  "chatgpt",
  "copilot",
  "mistral-vibe",
];

/** Subscriptions: sharing one may break its terms, which the sharer has to accept. */
export const SHAREABLE_PLAN_TYPES: readonly ProviderType[] = ["chatgpt", "copilot", "mistral-vibe"];

/** The plans that tell how much of them is used, so a share can end at a percentage. */
export const PLAN_USAGE_TYPES: readonly ProviderType[] = ["chatgpt", "mistral-vibe"];

/** Limits and use of a whole share. Null is no limit. */
const shareFigures = {
  endsAt: z.number().nullable(),
  maxTokens: z.number().nullable(),
  maxCostUsd: z.number().nullable(),
  /** Of the plan's allowance, whoever used it. */
  maxPlanPercent: z.number().nullable().optional(),
  usedTokens: z.number(),
  usedCostUsd: z.number(),
};

/** A share as its recipient sees it. */
export const ShareTerms = z.object({
  sharer: z.string(),
  provider: z.string(),
  ...shareFigures,
});
export type ShareTerms = z.infer<typeof ShareTerms>;

/** A share as its sharer sees it. */
export const ProviderShare = z.object({
  id: z.string(),
  providerId: z.string(),
  providerName: z.string(),
  /** Whom it is for, in the sharer's words. */
  label: z.string(),
  /** Null offers all models. */
  models: z.array(z.string()).nullable(),
  createdAt: z.number(),
  codeExpiresAt: z.number(),
  ...shareFigures,
  requests: z.number(),
  lastUsedAt: z.number().nullable(),
  /** Pending until somebody redeems the code. */
  state: z.enum(["pending", "active", "ended"]),
  endedReason: z.string().optional(),
  endedAt: z.number().optional(),
  recipientName: z.string().optional(),
  online: z.boolean(),
});
export type ProviderShare = z.infer<typeof ProviderShare>;
