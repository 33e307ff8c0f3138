/*
 * Makes the snapshot that a client without admin rights gets. It starts from a copy of all the
 * settings and then replaces the fields that such people may not see with empty or reduced values.
 * Because of that spread, a field added to the settings later reaches these clients too, unless it
 * is overridden here.
 */
import { effectiveSafeguards, type SafeguardsOverride } from "@velmora/protocol/accounts";
import type { SafeguardsSettings, SettingsSchema } from "@velmora/protocol/settings";
import type { SettingsSnapshot } from "@velmora/protocol/workspaces";

/** The system's settings for people who don't manage them: no keys, addresses, prices or commands. */
export function publicSettings(
  settings: SettingsSchema,
  choice: SafeguardsOverride,
): SettingsSnapshot {
  const { capabilities, models, decisions } = settings;
  const effective = {
    ...settings,
    providers: settings.providers.map(nameOf),
    imageProviders: settings.imageProviders.map(nameOf),
    pricing: {},
    imagePricing: {},
    mcpServers: {},
    hooks: {},
    prompts: { organizationInstructions: "" },
    models: { ...models, overrides: withoutPrompts(models.overrides) },
    capabilities: {
      ...capabilities,
      webSearch: {
        enabled: capabilities.webSearch.enabled,
        provider: capabilities.webSearch.provider,
      },
    },
    decisions: { ...decisions, services: [] },
    safeguards: safeguardsFor(choice, settings.safeguards),
  };
  return { effective, origins: {}, projectRoot: null, errors: [] };
}

/**
 * The type is widened to a plain string so that language providers and image providers can both
 * pass through the same function.
 */
type Provider = Pick<SettingsSchema["providers"][number], "id" | "name" | "enabled"> & {
  readonly type: string;
};

/**
 * Picks the four fields by name, so whatever else a provider carries stays behind.
 */
function nameOf({ id, type, name, enabled }: Provider): Provider {
  return { id, type, name, enabled };
}

/**
 * Drops only the system prompt of each override; the model's key and its other choices are kept.
 */
function withoutPrompts(overrides: SettingsSchema["models"]["overrides"]) {
  const entries = Object.entries(overrides).map(([ref, { systemPrompt: _, ...rest }]) => [
    ref,
    rest,
  ]);
  return Object.fromEntries(entries);
}

/** What holds for this person, and not how the system decides it. */
function safeguardsFor(choice: SafeguardsOverride, system: SafeguardsSettings): SafeguardsSettings {
  // Null means that no safeguards apply: enabled turns false, every category turns false and the
  // profile is "adult". Otherwise each category that the system knows is true only if it is among
  // the applied ones.
  const applied = effectiveSafeguards(system, choice);
  const categories = Object.keys(system.categories).map((category) => [
    category,
    applied?.categories.includes(category) ?? false,
  ]);
  return {
    enabled: applied !== null,
    categories: Object.fromEntries(categories),
    profile: applied?.younger ? "younger" : "adult",
    crisisResources: "",
  };
}
