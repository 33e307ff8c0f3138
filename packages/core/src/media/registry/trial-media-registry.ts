import { type SettingsText, trialSettings } from "../../providers/registry/trial-settings.ts";
import { RequestScheduler } from "../../providers/scheduler/request-scheduler.ts";
import { ScriptedClock } from "../../scripted-clock.ts";
import type { Database } from "../../store/database.ts";
import { createImageAdapter } from "../dialects.ts";
import { ImageProviderRegistry, type ImageRegistryDeps } from "./image-provider-registry.ts";

/** For tests: a media registry over real settings, secrets and tables, whose time passes at once. */
export async function trialMediaRegistry(
  settingsText: SettingsText = {},
  more: (database: Database) => Partial<ImageRegistryDeps> = () => ({}),
) {
  const trial = await trialSettings(settingsText);
  const { database, settings, secrets } = trial;
  const deps: ImageRegistryDeps = {
    database,
    settings,
    secrets,
    env: {},
    createAdapter: createImageAdapter,
    adapterDeps: { fetch },
    scheduler: new RequestScheduler(),
    text: {
      queue: () => null,
      free: async () => {},
      key: async () => undefined,
      has: () => false,
      personal: () => false,
    },
    readWorkflow: async () => {
      throw new Error("Nothing reads workflows here.");
    },
    clock: new ScriptedClock(),
    ...more(database),
  };
  const start = () => {
    const registry = new ImageProviderRegistry(deps);
    trial.listenTo(registry);
    return registry;
  };
  const registry = start();
  trial.keepInSync(registry);
  return {
    ...trial,
    registry,
    deps,
    /** The registry of the next start, over the same tables. */
    start,
    news: () => trial.news().join(" "),
  };
}
