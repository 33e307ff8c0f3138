/** For tests: what a registry of providers stands on, and a record of what it tells. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { SettingsSchema } from "@velmora/protocol/settings";
import { onTestFinished } from "vitest";
import { NodeWorkspaceFs } from "../../fs/local-files.ts";
import { SecretStore } from "../../secrets/secret-store.ts";
import { SettingsService } from "../../settings/settings-service.ts";
import { openDatabase } from "../../store/open-database.ts";
import { trialFolder } from "../../trial-folder.ts";

const cipher = {
  encrypt: async (text: string) => Buffer.from(text).toString("hex"),
  decrypt: async (text: string) => Buffer.from(text, "hex").toString(),
};

/** Unchecked, as a file is; the settings check it. */
export type SettingsText = { readonly [Section in keyof SettingsSchema]?: unknown };

interface Registry {
  onStatus(listener: () => void): void;
  onModels(listener: () => void): void;
  onPersonalModels(listener: (userId: string) => void): void;
  syncWithSettings(): Promise<void>;
}

export async function trialSettings(settingsText: SettingsText) {
  const folder = trialFolder();
  const write = (text: SettingsText) =>
    writeFileSync(join(folder, "settings.json"), JSON.stringify(text));
  write(settingsText);
  const settings = new SettingsService(new NodeWorkspaceFs(), folder);
  await settings.load();
  const database = openDatabase(":memory:");
  onTestFinished(() => database.close());

  const told: string[] = [];
  /** The syncs that changes of the settings set off. */
  let synced = Promise.resolve();
  return {
    settings,
    database,
    secrets: new SecretStore(database, cipher),
    listenTo(registry: Registry) {
      registry.onStatus(() => told.push("status"));
      registry.onModels(() => told.push("models"));
      registry.onPersonalModels((userId) => told.push(userId));
    },
    /** From now on the registry hears of changed settings, as in the backend. */
    keepInSync(registry: Registry) {
      settings.onChange(() => {
        synced = registry.syncWithSettings();
      });
    },
    /** As somebody who edits the file by hand. */
    async edit(text: SettingsText) {
      write(text);
      await settings.load();
      await synced;
    },
    synced: () => synced,
    /** What the registries told since the last time, in order. */
    news: () => told.splice(0),
  };
}
