/** Where models come from: plans, providers, shares, and the servers on people's own computers. */
import { z } from "zod";
import { AbsoluteUrl } from "../../absolute-url.ts";
import {
  AudioKind,
  DetectedImageServer,
  GeneratedImage,
  ImageModelInfo,
  ImageProviderConfig,
  ImageProviderDraft,
  ImageWorkflow,
  ImageWorkflowSource,
  PersonalImageProvider,
  PersonalImageProviderDraft,
  SavedImageWorkflow,
} from "../../images.ts";
import {
  ClaudeCodeStatus,
  LocalServer,
  ModelInfo,
  PersonalProviderId,
  PersonalProviderType,
  PlanUsage,
  ProviderShare,
  ProviderStatus,
  ProviderType,
  ShareTerms,
} from "../../models.ts";
import { PersonalProvider } from "../../personal-providers.ts";
import { ProviderConfig } from "../../settings.ts";
import { Empty, Id, Ok, type Procedures } from "../contract-frame.ts";

/** One usage window of a ChatGPT plan. */
export const ChatGptLimit = z.object({
  usedPercent: z.number(),
  windowMinutes: z.number().nullable(),
  resetsAt: z.number().nullable(),
});
/**
 * Schema and type share a name, so one import serves both for checking values at run time and for
 * typing them. The type is inferred, so it follows each change of the schema.
 */
export type ChatGptLimit = z.infer<typeof ChatGptLimit>;

/**
 * The fields are checked one by one, so `signedIn` and `signingIn` may both be true, or an `error`
 * may stand beside either. Usage data can be missing at three levels: no `limits`, only one of its
 * two windows, or a window with null for its length or reset.
 */
export const ChatGptStatus = z.object({
  /** Whether this backend supports the sign-in at all. */
  available: z.boolean(),
  signedIn: z.boolean(),
  signingIn: z.boolean(),
  /** A server's one-time code and the page to enter it on. */
  device: z.object({ url: z.string(), userCode: z.string() }).optional(),
  email: z.string().optional(),
  plan: z.string().optional(),
  /** Why the last sign-in or renewal failed. */
  error: z.string().optional(),
  limits: z
    .object({ primary: ChatGptLimit.optional(), secondary: ChatGptLimit.optional() })
    .optional(),
});
export type ChatGptStatus = z.infer<typeof ChatGptStatus>;

/**
 * Carries the same three sign-in values that `copilot.signIn` returns, so they can be read again
 * from the status. There they are required; here each is optional by itself, so a reader has to
 * check for `userCode`, `verificationUri` and `expiresAt` separately.
 */
export const CopilotStatus = z.object({
  signedIn: z.boolean(),
  signingIn: z.boolean(),
  login: z.string().optional(),
  userCode: z.string().optional(),
  verificationUri: z.string().optional(),
  expiresAt: z.number().optional(),
  /** Why the last sign-in or renewal failed. */
  error: z.string().optional(),
});
export type CopilotStatus = z.infer<typeof CopilotStatus>;

/**
 * `openrouter.connect` answers with nothing but a `url`, so the outcome has to be read here:
 * `provider` after success, `error` after failure. Nothing ties them to `connecting`, and a status
 * with neither is valid.
 */
export const OpenRouterStatus = z.object({
  connecting: z.boolean(),
  /** What the last connect saved. */
  provider: ProviderConfig.optional(),
  /** Why the last connect failed. */
  error: z.string().optional(),
});
export type OpenRouterStatus = z.infer<typeof OpenRouterStatus>;

/** A model server that answered on a local port, or a key in the backend's environment. */
export const DetectedProvider = z.object({
  type: ProviderType,
  baseUrl: z.string(),
  label: z.string(),
  via: z.enum(["port", "env"]),
  envVar: z.string().optional(),
});
export type DetectedProvider = z.infer<typeof DetectedProvider>;

/** A provider to test or save. Here `apiKey` is the key itself, not a reference to a secret. */
export const ProviderDraft = ProviderConfig.extend({ apiKeyFromEnv: z.string().optional() });
/**
 * `providers.test` and `providers.save` take this same shape, so settings can be tried unsaved and
 * then sent again unchanged. Saving returns a plain `ProviderConfig`, the shape without
 * `apiKeyFromEnv`.
 */
export type ProviderDraft = z.infer<typeof ProviderDraft>;

/**
 * Takes three fields from `ProviderConfig` by name, so a field added there stays out of personal
 * providers until it is picked here. `name` is trimmed before its length is checked: three spaces
 * become empty text and fail `min(1)`, while 80 letters with a space on either side pass. `apiKey`
 * may be empty text, which differs from leaving it out.
 */
export const PersonalProviderDraft = ProviderConfig.pick({
  parallelRequests: true,
  modelsAtOnce: true,
  vramGiB: true,
}).extend({
  id: PersonalProviderId,
  type: PersonalProviderType,
  name: z.string().trim().min(1).max(80),
  baseUrl: AbsoluteUrl.max(2048),
  apiKey: z.string().max(10_000).optional(),
  enabled: z.boolean().optional(),
});
export type PersonalProviderDraft = z.infer<typeof PersonalProviderDraft>;

/**
 * Input of the refresh procedures: `{}` is valid and asks for all. Empty text is a valid `id` too,
 * so a handler has to compare with undefined to tell the two apart.
 */
const OneOrAll = z.object({ id: z.string().optional() });
/**
 * Any string passes, even an empty one or a model that is gone, so the handlers have to look the
 * reference up and deal with a miss.
 */
const ModelRef = z.object({ ref: z.string() });
const ToolProbe = z.object({ native: z.boolean(), detail: z.string() });
/**
 * Shared by `providers.test` and `personalProviders.test`, though their drafts differ. `models` is
 * required, so a check that fails still needs a list to answer with, which may be empty.
 */
const CheckedProvider = z.object({ status: ProviderStatus, models: z.array(ModelInfo) });
const CheckedImageProvider = z.object({ status: ProviderStatus, models: z.array(ImageModelInfo) });
/**
 * Holds a whole draft instead of the id of a saved provider, so an image or a sound can be tried
 * before saving. The handler has to cope with an absent `modelId`.
 */
const ImageProviderTrial = z.object({ draft: ImageProviderDraft, modelId: z.string().optional() });

/**
 * 366 days, so a full leap year fits: 366 × 86,400,000 = 31,622,400,000 ms, and that value itself
 * still passes `max`. A JavaScript timer takes at most 2,147,483,647 ms, so one `setTimeout` can't
 * cover a long share.
 */
const longestShareMs = 366 * 24 * 60 * 60 * 1000;

/**
 * `satisfies` checks each entry against `Procedures` but keeps the exact names and schemas for
 * type inference; an annotation would widen them. Some entries depend on each other.
 * `shares.redeem` wants a code of 10 to 500 characters, so `shares.create` has to issue codes in
 * that range, though its output schema doesn't check it. `generatedImages.list` ends its pages
 * with a null `next`, but `before` refuses null: after `next: 120` ask with `before: 120`, and
 * after null stop.
 */
export const providersProcedures = {
  "chatgpt.status": { input: Empty, output: ChatGptStatus },
  /** A server also gives the code to enter, since no browser can answer it on its own computer. */
  "chatgpt.signIn": {
    input: Empty,
    output: z.object({ url: z.string(), userCode: z.string().optional() }),
  },
  "chatgpt.cancel": { input: Empty, output: Ok },
  "chatgpt.signOut": { input: Empty, output: Ok },

  "copilot.status": { input: Empty, output: CopilotStatus },
  "copilot.signIn": {
    input: Empty,
    output: z.object({
      userCode: z.string(),
      verificationUri: z.string(),
      expiresAt: z.number(),
    }),
  },
  "copilot.cancel": { input: Empty, output: Ok },
  "copilot.signOut": { input: Empty, output: Ok },

  /** Null for a provider that is off or doesn't report its allowance. */
  "providers.planUsage": { input: Id, output: PlanUsage.nullable() },
  "providers.status": { input: Empty, output: z.array(ProviderStatus) },
  "providers.detect": { input: Empty, output: z.array(DetectedProvider) },
  "providers.test": { input: ProviderDraft, output: CheckedProvider },
  "providers.save": { input: ProviderDraft, output: ProviderConfig },
  "providers.remove": { input: Id, output: Ok },
  "providers.refresh": { input: OneOrAll, output: z.array(ProviderStatus) },

  "shares.list": { input: Empty, output: z.array(ProviderShare) },
  "shares.create": {
    input: z.object({
      providerId: z.string(),
      label: z.string().max(100),
      /** Null shares all of the provider's models. */
      models: z.array(z.string()).min(1).nullable(),
      durationMs: z.int().positive().max(longestShareMs).nullable(),
      maxTokens: z.int().positive().nullable(),
      maxCostUsd: z.number().positive().max(100_000).nullable(),
      /** The share of a plan's allowance after which sharing stops. */
      maxPlanPercent: z.number().min(1).max(100).nullable().optional(),
      /** Must be true for a plan: sharing one can violate its terms. */
      acceptPlanTerms: z.boolean().optional(),
    }),
    output: z.object({ share: ProviderShare, code: z.string(), codeExpiresAt: z.number() }),
  },
  "shares.revoke": { input: Id, output: Ok },
  "shares.forget": { input: Id, output: Ok },
  "shares.redeem": {
    input: z.object({ code: z.string().min(10).max(500) }),
    output: ProviderConfig,
  },
  "shares.received": {
    input: z.object({ providerId: z.string() }),
    output: z.object({ terms: ShareTerms, ended: z.string().optional() }).nullable(),
  },

  "claudeCode.status": { input: Empty, output: ClaudeCodeStatus },
  "claudeCode.install": {
    input: z.object({ update: z.boolean().optional() }),
    output: ClaudeCodeStatus,
  },
  "claudeCode.signIn": { input: Empty, output: ClaudeCodeStatus },
  "claudeCode.submitCode": {
    input: z.object({ code: z.string().min(1).max(4000) }),
    output: Ok,
  },
  "claudeCode.cancel": { input: Empty, output: Ok },
  "claudeCode.signOut": { input: Empty, output: Ok },

  "openrouter.connect": {
    input: ProviderDraft.omit({ apiKey: true, apiKeyFromEnv: true }),
    output: z.object({ url: z.string() }),
  },
  "openrouter.status": { input: Empty, output: OpenRouterStatus },
  "openrouter.cancel": { input: Empty, output: Ok },

  "models.list": { input: Empty, output: z.array(ModelInfo) },
  "models.probeTools": { input: ModelRef, output: ToolProbe },
  "models.calculate": { input: ModelRef, output: ModelInfo },

  "imageProviders.status": { input: Empty, output: z.array(ProviderStatus) },
  "imageProviders.detect": { input: Empty, output: z.array(DetectedImageServer) },
  "imageProviders.test": { input: ImageProviderDraft, output: CheckedImageProvider },
  "imageProviders.tryImage": {
    input: ImageProviderTrial,
    output: z.object({
      blob: z.string(),
      mime: z.string(),
      width: z.number(),
      height: z.number(),
      durationMs: z.number(),
    }),
  },
  "imageProviders.trySound": {
    input: ImageProviderTrial,
    output: z.object({
      blob: z.string(),
      mime: z.string(),
      seconds: z.number().nullable(),
      kind: AudioKind,
      text: z.string(),
      durationMs: z.number(),
    }),
  },
  "imageProviders.save": { input: ImageProviderDraft, output: ImageProviderConfig },
  "imageProviders.remove": { input: Id, output: Ok },
  "imageProviders.refresh": { input: OneOrAll, output: z.array(ProviderStatus) },
  "imageProviders.parseWorkflow": { input: ImageWorkflowSource, output: ImageWorkflow },
  "imageProviders.savedWorkflows": { input: Id, output: z.array(SavedImageWorkflow) },

  "imageModels.list": { input: Empty, output: z.array(ImageModelInfo) },

  "generatedImages.list": {
    input: z.object({
      /** The previous page's `next`. */
      before: z.number().optional(),
      query: z.string().max(200).optional(),
      ref: z.string().optional(),
      kind: z.enum(["image", "video", "audio"]).optional(),
      limit: z.int().min(1).max(100).optional(),
    }),
    output: z.object({
      items: z.array(GeneratedImage),
      next: z.number().nullable(),
      totalBytes: z.number(),
    }),
  },

  "personalProviders.list": { input: Empty, output: z.array(PersonalProvider) },
  "personalProviders.detect": { input: Empty, output: z.array(LocalServer) },
  "personalProviders.test": { input: PersonalProviderDraft, output: CheckedProvider },
  "personalProviders.save": { input: PersonalProviderDraft, output: PersonalProvider },
  "personalProviders.remove": { input: Id, output: Ok },
  "personalProviders.refresh": { input: OneOrAll, output: z.array(PersonalProvider) },
  "personalProviders.probeTools": { input: ModelRef, output: ToolProbe },

  "personalImageProviders.list": { input: Empty, output: z.array(PersonalImageProvider) },
  "personalImageProviders.detect": { input: Empty, output: z.array(DetectedImageServer) },
  "personalImageProviders.test": {
    input: PersonalImageProviderDraft,
    output: CheckedImageProvider,
  },
  "personalImageProviders.save": {
    input: PersonalImageProviderDraft,
    output: PersonalImageProvider,
  },
  "personalImageProviders.remove": { input: Id, output: Ok },
  "personalImageProviders.refresh": { input: OneOrAll, output: z.array(PersonalImageProvider) },
} satisfies Procedures;
