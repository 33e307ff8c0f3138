/**
 * The system settings: the shape of every settings file and the source of all defaults.
 *
 * The top-level sections stand on their own: a section with a fault is left out of its file's
 * layer, and the others hold. That is why media providers aren't among the text providers.
 */
import { z } from "zod";
import { AbsoluteUrl } from "./absolute-url.ts";
import { DecisionAutoMode, DecisionServiceConfig } from "./decisions.ts";
import { ImageModelOverride, ImagePrice, ImageProviderConfig } from "./images.ts";
import { keyedRecord } from "./keyed-record.ts";
import { LimitsSettings } from "./limits.ts";
import { McpServerConfig, McpServerName } from "./mcp.ts";
import { PromptSize, PromptTier, ProviderId, ProviderType, ToolSupport } from "./models.ts";
import { UpdateChannel } from "./server-updates.ts";

// ---- Sessions and accounts ----

/** The kind of a session: a conversation, work in a folder (shown as Cowork), or coding. */
export const Mode = z.enum(["chat", "work", "code"]);
export type Mode = z.infer<typeof Mode>;

/** Who decides on a tool call that no rule settles. */
export const PermissionMode = z.enum([
  "auto",
  "default",
  "acceptEdits",
  "plan",
  "planAuto",
  "bypassPermissions",
]);
export type PermissionMode = z.infer<typeof PermissionMode>;

export function isPlanMode(mode: PermissionMode): boolean {
  return mode === "plan" || mode === "planAuto";
}

export const SignupPolicy = z.enum(["invite", "open"]);
export type SignupPolicy = z.infer<typeof SignupPolicy>;

// ---- Text providers and their models ----

export const ProviderConfig = z.object({
  id: ProviderId,
  type: ProviderType,
  name: z.string().min(1),
  baseUrl: AbsoluteUrl,
  /** Normally a reference to the secret that holds the key. */
  apiKey: z.string().optional(),
  headers: z.record(z.string(), z.string()).default(() => ({})),
  enabled: z.boolean().default(true),
  /** Absent, as `modelsAtOnce`: what the server reports, else a guess from where it is. */
  parallelRequests: z.int().min(1).max(64).optional(),
  /** The memory that its models share: their context lengths are fitted into it. */
  vramGiB: z.number().positive().max(1_048_576).optional(),
  modelsAtOnce: z.int().min(1).max(16).optional(),
});
export type ProviderConfig = z.infer<typeof ProviderConfig>;

/** An admin's changes to one model. */
export const ModelOverride = z.object({
  hidden: z.boolean().optional(),
  displayName: z.string().optional(),
  favorite: z.boolean().optional(),
  order: z.number().optional(),
  contextLength: z.int().positive().optional(),
  maxOutputTokens: z.int().positive().optional(),
  temperature: z.number().min(0).max(2).optional(),
  toolCalling: ToolSupport.optional(),
  vision: z.boolean().optional(),
  /** What older versions wrote instead of `promptSize`, which goes before it. */
  promptTier: PromptTier.optional(),
  promptSize: PromptSize.optional(),
  systemPrompt: z.string().max(20_000).optional(),
  /** Added by id: it is listed even if its provider doesn't name it. */
  manual: z.boolean().optional(),
});
export type ModelOverride = z.infer<typeof ModelOverride>;

const atLeastZero = z.number().min(0);
const rates = {
  input: atLeastZero,
  output: atLeastZero,
  cacheRead: atLeastZero.optional(),
  cacheWrite: atLeastZero.optional(),
};

/** US dollars per million tokens. */
export const Price = z.object({
  ...rates,
  /** For requests whose whole input is longer than `above`. */
  longContext: z.object({ above: z.int().positive(), ...rates }).optional(),
});
export type Price = z.infer<typeof Price>;

// ---- What models are told ----

export const SafeguardCategories = z.object({
  sexual: z.boolean().default(true),
  hate: z.boolean().default(true),
  harassment: z.boolean().default(false),
  selfHarm: z.boolean().default(false),
});
export type SafeguardCategories = z.infer<typeof SafeguardCategories>;

export const SafeguardsSettings = z.object({
  enabled: z.boolean().default(false),
  categories: SafeguardCategories.prefault({}),
  /** `younger` adds the rules for accounts that somebody under 18 may use. */
  profile: z.enum(["adult", "younger"]).default("adult"),
  crisisResources: z.string().max(500).default(""),
});
export type SafeguardsSettings = z.infer<typeof SafeguardsSettings>;

export const ORGANIZATION_INSTRUCTIONS_MAX = 20_000;

export const PromptSettings = z.object({
  organizationInstructions: z.string().max(ORGANIZATION_INSTRUCTIONS_MAX).default(""),
});
export type PromptSettings = z.infer<typeof PromptSettings>;

// ---- Hooks ----

/** The events at which hooks run. Hooks of other events may stand in the settings and never run. */
export const HOOK_EVENTS = [
  "PreToolUse",
  "PostToolUse",
  "UserPromptSubmit",
  "SessionStart",
  "Stop",
] as const;

/** The only type of hook that runs. */
export const HookCommand = z.object({
  type: z.literal("command"),
  command: z.string().min(1),
  /** In seconds. */
  timeout: z.number().positive().max(3600).optional(),
});
export type HookCommand = z.infer<typeof HookCommand>;

/** By event. Hooks of every type are kept, since the settings may come from Claude Code. */
export const HooksConfig = z.record(
  z.string(),
  z.array(
    z.object({
      /** Selects tool calls by the tool's whole name. */
      matcher: z.string().optional(),
      hooks: z.array(z.looseObject({ type: z.string() })),
    }),
  ),
);
export type HooksConfig = z.infer<typeof HooksConfig>;

// ---- The sections ----

const ref = z.string().optional();

const ModelsSettings = z.object({
  /** By mode; for the side work of conversations, such as titles; and by kind of media. */
  defaults: z
    .object({
      chat: ref,
      work: ref,
      code: ref,
      small: ref,
      image: ref,
      video: ref,
      speech: ref,
      music: ref,
      sound: ref,
    })
    .prefault({}),
  /** What sub-agents mean that name their model by alias. */
  aliases: z.object({ opus: ref, sonnet: ref, haiku: ref, fable: ref }).prefault({}),
  overrides: z.record(z.string(), ModelOverride).default(() => ({})),
});

const CapabilitiesSettings = z.object({
  webSearch: z
    .object({
      enabled: z.boolean().default(true),
      /** `searxng` needs the address, the services a key; without it they count as `auto`. */
      provider: z.enum(["auto", "searxng", "brave", "tavily"]).default("auto"),
      url: z.string().optional(),
      apiKey: z.string().optional(),
    })
    .prefault({}),
  webFetch: z.boolean().default(true),
  /** Loopback, link-local and multicast addresses stay closed all the same. */
  webFetchPrivateNetworks: z.boolean().default(false),
  /** Read by windows of servers too old to say that Chat and Cowork are one. */
  unifiedChat: z.boolean().default(false),
});

const dailyCount = z.int().min(1).optional();
const dailySpend = z.number().positive().optional();

/**
 * Clips and sounds came after pictures, so their fields have no defaults: what readers take for an
 * absent one is said at each.
 */
const ImageGenerationSettings = z.object({
  enabled: z.boolean().default(true),
  maxImagesPerTurn: z.int().min(1).max(100).default(8),
  maxImagesPerUserPerDay: dailyCount,
  maxSpendPerUserPerDayUsd: dailySpend,
  /** Absent: on. */
  videoEnabled: z.boolean().optional(),
  /** Absent: 2. */
  maxVideosPerTurn: z.int().min(1).max(20).optional(),
  maxVideosPerUserPerDay: dailyCount,
  maxVideoSpendPerUserPerDayUsd: dailySpend,
  /** Absent: on. */
  audioEnabled: z.boolean().optional(),
  /** Absent: 6. */
  maxAudioPerTurn: z.int().min(1).max(50).optional(),
  maxAudioPerUserPerDay: dailyCount,
  maxAudioSpendPerUserPerDayUsd: dailySpend,
});

const DecisionsSettings = z.object({
  enabled: z.boolean().default(true),
  /** The id of the chosen decision model. */
  source: z.string().max(400).optional(),
  services: z.array(DecisionServiceConfig).default(() => []),
  autoMode: DecisionAutoMode.default("compare"),
  /** The assistant gets the Decide tool. */
  tool: z.boolean().default(true),
  /** The system's own small choices use decision models. */
  helpers: z.boolean().default(true),
});

const rules = z.array(z.string()).default(() => []);

const PermissionsSettings = z.object({
  defaultMode: PermissionMode.default("auto"),
  allow: rules,
  ask: rules,
  deny: rules,
  /** Folders that tools may reach as if they were inside the workspace. */
  additionalDirectories: z.array(z.string()).default(() => []),
});

export const SettingsSchema = z.object({
  providers: z.array(ProviderConfig).default(() => []),
  models: ModelsSettings.prefault({}),
  capabilities: CapabilitiesSettings.prefault({}),
  /** By model ref, as `imagePricing`: these go over the built-in prices. */
  pricing: z.record(z.string(), Price).default(() => ({})),
  imageProviders: z.array(ImageProviderConfig).default(() => []),
  imageModels: z
    .object({ overrides: z.record(z.string(), ImageModelOverride).default(() => ({})) })
    .prefault({}),
  imagePricing: z.record(z.string(), ImagePrice).default(() => ({})),
  // Not what an empty section gives: a section without the video fields is an older one.
  imageGeneration: ImageGenerationSettings.default(() => ({
    enabled: true,
    maxImagesPerTurn: 8,
    videoEnabled: true,
    maxVideosPerTurn: 2,
  })),
  dictation: z
    .object({
      enabled: z.boolean().default(true),
      /** The id of the chosen speech-to-text service. */
      source: z.string().max(400).optional(),
    })
    .prefault({}),
  decisions: DecisionsSettings.prefault({}),
  limits: LimitsSettings.prefault({}),
  context: z
    .object({
      /** The share of a model's context window at which a conversation is compacted. */
      autoCompactAt: z.number().min(0.5).max(0.98).default(0.85),
    })
    .prefault({}),
  ultracode: z.object({ enabled: z.boolean().default(true) }).prefault({}),
  checkpoints: z.object({ retentionDays: z.int().min(1).max(3650).default(30) }).prefault({}),
  server: z
    .object({
      signup: SignupPolicy.default("invite"),
      autoUpdate: z.boolean().default(true),
      updateChannel: UpdateChannel.default("stable"),
    })
    .prefault({}),
  audit: z.object({ retentionDays: z.int().min(7).max(365).default(90) }).prefault({}),
  permissions: PermissionsSettings.prefault({}),
  hooks: HooksConfig.default(() => ({})),
  cloud: z
    .object({
      /** A GitHub OAuth app with device flow. */
      github: z.object({ clientId: z.string().max(100).optional() }).prefault({}),
    })
    .prefault({}),
  /** By plugin name, an at sign and the marketplace's name. */
  enabledPlugins: z.record(z.string(), z.boolean()).default(() => ({})),
  /** In Claude Code's shape, as `mcpServers`. */
  extraKnownMarketplaces: z
    .record(
      z.string(),
      z.looseObject({
        source: z.looseObject({ source: z.string(), repo: z.string().optional() }),
      }),
    )
    .default(() => ({})),
  /** Claude Code's own files are read too. */
  compat: z.object({ claudeCode: z.boolean().default(true) }).prefault({}),
  mcpServers: keyedRecord(McpServerName, McpServerConfig).default(() => ({})),
  prompts: PromptSettings.prefault({}),
  safeguards: SafeguardsSettings.prefault({}),
  /** Whether people may edit memory entries by hand. */
  memory: z.object({ manualEditing: z.boolean().default(false) }).prefault({}),
  /** Keeps requests to model providers for the request inspector. */
  developer: z.object({ inspector: z.boolean().default(false) }).prefault({}),
  reports: z.object({ enabled: z.boolean().default(true) }).prefault({}),
});
export type SettingsSchema = z.infer<typeof SettingsSchema>;

/** The model that a mode starts with. An empty text is a choice too, so it stays. */
export function defaultModelFor(
  settings: Pick<SettingsSchema, "models">,
  mode: Mode,
): string | undefined {
  const { defaults } = settings.models;
  return defaults[mode] ?? defaults.chat;
}

// ---- Files and paths ----

/** The settings files, in merge order: a later one wins. */
export const SettingsLayer = z.enum(["global", "project", "local"]);
export type SettingsLayer = z.infer<typeof SettingsLayer>;

// As steps they would lead out of the document, to what all objects share.
const inheritedKeys: readonly unknown[] = ["__proto__", "prototype", "constructor"];

/** The way to one setting, or one personal preference, from the top of its document down. */
export const SettingsPath = z
  .array(
    z
      .union([z.string(), z.int().min(0)])
      .refine((step) => !inheritedKeys.includes(step), "Not the name of a setting."),
  )
  .min(1)
  // Each step costs a copy of what lies around it.
  .max(20);
export type SettingsPath = z.infer<typeof SettingsPath>;
