/** What one client is shown of what everybody's backend has. */
import type { ImageModelInfo } from "@velmora/protocol/images";
import type { ModelInfo } from "@velmora/protocol/models";
import type { SettingsSnapshot } from "@velmora/protocol/workspaces";
import type { SettingsService } from "../../settings/settings-service.ts";
import { type Connection, isAdmin } from "./connection.ts";
import { publicSettings } from "./public-settings.ts";

export function settingsFor(
  connection: Connection,
  settings: Pick<SettingsService, "effective" | "snapshot">,
): SettingsSnapshot {
  if (isAdmin(connection)) return settings.snapshot();
  return publicSettings(settings.effective, connection.auth?.user.safeguards ?? "inherit");
}

/** An exclusive model runs on one device of its person, and is offered there alone. */
export function modelsFor(connection: Connection, models: readonly ModelInfo[]): ModelInfo[] {
  return models.filter(
    ({ personal, hidden }) =>
      (!personal?.exclusive || personal.deviceId === connection.deviceId) &&
      (isAdmin(connection) || !hidden),
  );
}

export function imageModelsFor(
  connection: Connection,
  models: readonly ImageModelInfo[],
): ImageModelInfo[] {
  return models.filter(({ hidden }) => isAdmin(connection) || !hidden);
}
