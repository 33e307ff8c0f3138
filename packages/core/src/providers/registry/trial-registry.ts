/*
 * Builds a `ProviderRegistry` on the settings, database and secrets of `trialSettings`, and
 * connects the two, so that its news is recorded and edited settings reach it. The caller gets
 * both together with the scripted clock.
 */
import { ScriptedClock } from "../../scripted-clock.ts";
import type { Database } from "../../store/database.ts";
import { createAdapter } from "../create-adapter.ts";
import { trialDeps } from "../trial-provider.ts";
import { ProviderRegistry, type ProviderRegistryDeps } from "./provider-registry.ts";
import { type SettingsText, trialSettings } from "./trial-settings.ts";

/** For tests: a registry over real settings, secrets and tables, whose time passes at once. */
export async function trialRegistry(
  settingsText: SettingsText,
  more:
    | Partial<ProviderRegistryDeps>
    | ((database: Database) => Partial<ProviderRegistryDeps>) = {},
) {
  const trial = await trialSettings(settingsText);
  const { database, settings, secrets } = trial;
  const clock = new ScriptedClock();
  // `more` is spread last, so it can replace any of the defaults above it. As a function it gets
  // the open database, for parts that must share it.
  const registry = new ProviderRegistry({
    database,
    settings,
    secrets,
    env: {},
    createAdapter,
    adapterDeps: trialDeps,
    clock,
    ...(typeof more === "function" ? more(database) : more),
  });
  trial.listenTo(registry);
  trial.keepInSync(registry);
  return { ...trial, registry, clock };
}

export type TrialRegistry = Awaited<ReturnType<typeof trialRegistry>>;
