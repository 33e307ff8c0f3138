/*
 * Connects changes of settings and devices with the services that must react and the clients that
 * must hear of them. Listeners on the settings either run at every change or go through
 * whenChanged, which compares the part they read. Device changes arrive with a user id and reach
 * that person's connections alone. Slow refreshes are started without waiting, and their failures
 * end in the log.
 */
import type { SettingsSchema } from "@velmora/protocol/settings";
import { type Connection, isAnyone } from "./clients/connection.ts";
import { sendDecisions } from "./clients/send-decisions.ts";
import { sendWorkspaces } from "./clients/send-workspaces.ts";
import { settingsFor } from "./clients/shown-to.ts";
import type { Services } from "./services.ts";
import { whenChanged } from "./settings/when-changed.ts";

/**
 * What has to happen in a certain order when something changes. Events that concern one area alone
 * are sent by its own file.
 */
export function wireEvents(services: Services): void {
  settingsChange(services);
  services.deviceLinks.onDevicesChanged((userId) => devicesChanged(services, userId));
  const { computer, logger } = services.platform;
  computer?.onEvent((sessionId, { type }) => {
    if (type === "stopped") logger.info("computer use taken back with Esc", sessionId);
  });
}

/** The listeners are called in the order in which they stand here. */
function settingsChange(services: Services): void {
  const { settings, broadcasts } = services;
  // Reads the effective settings afresh at each change, so a reader should return just the values
  // that matter to its action.
  const when = (read: (settings: SettingsSchema) => unknown, act: () => void) =>
    settings.onChange(whenChanged(() => read(settings.effective), act));

  when(decisionBase, () => {
    services.decisions.changed();
    sendDecisions(services);
  });
  // Has no whenChanged: even a change that matters to no other listener, such as server.signup, is
  // sent. The view is made for each connection, as people may see different parts.
  settings.onChange(() => {
    const shown = (connection: Connection) => settingsFor(connection, settings);
    broadcasts.emitToEach("settings.changed", isAnyone, shown);
    syncProviders(services);
  });
  settings.onChange(() => services.connectors.sync());
  when(
    ({ enabledPlugins, compat }) => [enabledPlugins, compat.claudeCode],
    () => broadcasts.emitWhere(isAnyone, "extensions.changed", {}),
  );
  // Compares the names alone. Another command under the same name doesn't call sharedChanged,
  // while adding, removing or renaming a server does.
  when(
    ({ mcpServers }) => Object.keys(mcpServers),
    () => services.personalConnectors.sharedChanged(),
  );
  when(
    ({ server }) => [server.autoUpdate, server.updateChannel],
    () => services.autoUpdate?.poke(),
  );
}

/** In the background: servers may take their time to answer. */
export function syncProviders({ providers, media, platform }: Services): void {
  providers
    .syncWithSettings()
    .catch((error) => platform.logger.error("provider refresh failed", error));
  media
    .syncWithSettings()
    .catch((error) => platform.logger.error("image provider refresh failed", error));
}

/**
 * Names the parts of the settings that decisions depend on. Renaming a provider from "Ours" to
 * "Mine" gives an equal result and wakes nobody; another base URL gives a different one.
 */
function decisionBase({ decisions, providers }: SettingsSchema): unknown {
  return [
    decisions,
    providers.map(({ id, type, baseUrl, enabled }) => [id, type, baseUrl, enabled]),
  ];
}

function devicesChanged(services: Services, userId: string): void {
  const { broadcasts, providers, media, platform } = services;
  broadcasts.emitToUser(userId, "devices.changed", {});
  // Each of the three promises has its own catch, so one that fails neither holds up the others
  // nor ends as an unhandled rejection.
  sendWorkspaces(services, userId).catch((error) =>
    platform.logger.error("workspace update broadcast failed", error),
  );
  providers
    .devicesChanged(userId)
    .catch((error) => platform.logger.error("personal provider update failed", error));
  media
    .devicesChanged(userId)
    .catch((error) => platform.logger.error("personal image provider update failed", error));
  services.personalConnectors.devicesChanged(userId);
  // Stands before the event below, so that a client that asks again on hearing it does so after
  // the homes were forgotten.
  services.deviceHomes.forget(userId);
  broadcasts.emitToUser(userId, "extensions.changed", {});
}
