/*
 * Gathers what the shared and the personal connectors need from other services. Settings,
 * preferences and the chat are reached through functions, so they are read at the time of use.
 */
import { isLoopbackHost } from "@velmora/protocol/mcp";
import type { McpManagerDeps } from "../../connectors/connector-deps.ts";
import type { PersonalConnectorsDeps } from "../../connectors/personal/personal-connectors.ts";
import { deviceName } from "../clients/device-name.ts";
import type { Services } from "../services.ts";

/**
 * Shown on a server in place of a plain failure, where a loopback address leads to the server and
 * not to the person's own computer.
 */
const LOOPBACK_ON_SERVER =
  "That address is the Velmora server itself. A connector on your own computer goes under Customize › Connectors › Your connectors, added in the desktop app on that computer.";

/** What everybody's connectors take from the rest of the backend. */
export function connectorDependencies(services: Services): McpManagerDeps {
  const { platform, settings, secrets, blobs, fetch } = services;
  const { surface, env, logger } = platform;
  return {
    servers: () => settings.effective.mcpServers,
    surface,
    secret: (id) => secrets.forSettings(id),
    secrets,
    env,
    blobs,
    logger,
    // The chat is built after the connectors, so it has to be looked up when a question comes and
    // cannot be taken out of `services` above.
    elicit: (...question) => services.chat.elicit(...question),
    fetch,
    // A loopback host gives the text on the web surface and undefined on others, as does any other
    // host everywhere.
    unreachable: (host) =>
      surface === "web" && isLoopbackHost(host) ? LOOPBACK_ON_SERVER : undefined,
  };
}

/** What people's own connectors take from the rest of the backend. */
export function personalConnectorDependencies(services: Services): PersonalConnectorsDeps {
  const { prefs, broadcasts, settings, secrets, deviceLinks, blobs, fetch } = services;
  return {
    connectors: (userId) => prefs.get(userId).connectors,
    // The preference is set first, as the argument of the call, and what `set` returns is then
    // sent to that user's clients.
    saveConnectors: (userId, list) =>
      broadcasts.emitToUser(userId, "prefs.changed", prefs.set(userId, ["connectors"], list)),
    shared: () => settings.effective.mcpServers,
    secrets,
    links: deviceLinks,
    deviceName: (...device) => deviceName(services, ...device),
    fetch,
    blobs,
    elicit: (...question) => services.chat.elicit(...question),
  };
}
