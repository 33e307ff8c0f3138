/** For tests: a media registry over real settings, secrets and tables, whose time passes at once. */

import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { SettingsSchema } from "@velmora/protocol/settings";
import { onTestFinished } from "vitest";
import { NodeWorkspaceFs } from "../../fs/local-files.ts";
import { RequestScheduler } from "../../providers/scheduler/request-scheduler.ts";
import { ScriptedClock } from "../../scripted-clock.ts";
import { SecretStore } from "../../secrets/secret-store.ts";
import { SettingsService } from "../../settings/settings-service.ts";
import type { Database } from "../../store/database.ts";
import { openDatabase } from "../../store/open-database.ts";
import { trialFolder } from "../../trial-folder.ts";
import { createImageAdapter } from "../dialects.ts";
import { ImageProviderRegistry, type ImageRegistryDeps } from "./image-provider-registry.ts";

const cipher = {
  encrypt: async (text: string) => Buffer.from(text).toString("hex"),
  decrypt: async (text: string) => Buffer.from(text, "hex").toString(),
};

/** Unchecked, as a file is; the settings check it. */
type SettingsText = { readonly [Section in keyof SettingsSchema]?: unknown };

export async function trialMediaRegistry(
  settingsText: SettingsText = {},
  more: (database: Database) => Partial<ImageRegistryDeps> = () => ({}),
) {
  const folder = trialFolder();
  const write = (text: SettingsText) =>
    writeFileSync(join(folder, "settings.json"), JSON.stringify(text));
  write(settingsText);
  const settings = new SettingsService(new NodeWorkspaceFs(), folder);
  await settings.load();
  const database = openDatabase(":memory:");
  const secrets = new SecretStore(database, cipher);
  onTestFinished(() => database.close());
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
    registry.onStatus(() => told.push("status"));
    registry.onModels(() => told.push("models"));
    registry.onPersonalModels((userId) => told.push(userId));
    return registry;
  };
  /** What the registry told, in order. */
  const told: string[] = [];
  const registry = start();

  /** The syncs that changes of the settings set off. */
  let synced = Promise.resolve();
  settings.onChange(() => {
    synced = registry.syncWithSettings();
  });
  return {
    registry,
    settings,
    secrets,
    database,
    deps,
    /** The registry of the next start, over the same tables. */
    start,
    /** As somebody who edits the file by hand. */
    async edit(text: SettingsText) {
      write(text);
      await settings.load();
      await synced;
    },
    synced: () => synced,
    /** What was told since the last time. */
    news: () => told.splice(0).join(" "),
  };
}
