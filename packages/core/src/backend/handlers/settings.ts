/*
 * Reads, writes and resets settings. Both kinds of change pass their write as a callback to
 * writeSettings and answer ok once that has finished.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { isPersonalSecret } from "@velmora/protocol/secret-ids";
import { secretRefs } from "../../secrets/interpolate.ts";
import { settingsFor } from "../clients/shown-to.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { writeSettings } from "../settings/write-settings.ts";

export const settingsHandlers: HandlerFamily = (services) => {
  const { settings } = services;
  const change = async (write: () => Promise<void>) => {
    await writeSettings(services, write);
    return { ok: true } as const;
  };

  return {
    "settings.get": (_input, { connection }) => settingsFor(connection, settings),
    "settings.set": ({ layer, path, value }) => {
      // Searching the JSON text finds a reference however deep it lies in the value.
      // JSON.stringify returns undefined for an undefined value, hence the fallback.
      if (secretRefs(JSON.stringify(value) ?? "").some(isPersonalSecret)) {
        throw appError("forbidden", "Settings can't use a person's own secrets.");
      }
      return change(() => settings.set(layer, path, value));
    },
    "settings.reset": ({ layer, path }) => change(() => settings.reset(layer, path)),
  };
};
