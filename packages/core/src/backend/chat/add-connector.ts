/*
 * Adds a connector from within a conversation and tries it at once, so that the answer can name
 * its state and its tools. A server saves it for the person, and a desktop writes it to the global
 * settings. Both ways save first and test afterwards, so a connector that fails its test stays
 * added.
 */
import { type McpServerStatus, mcpToolName } from "@velmora/protocol/mcp";
import type { AddedConnector, NewConnector } from "../../agent/tool-services.ts";
import { assertPublicHost } from "../../http/address-guard.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { Services } from "../services.ts";
import { writeSettings } from "../settings/write-settings.ts";
import { lentSoon } from "./lent-soon.ts";

/** On a server it becomes one of the person's own, on a desktop one of the app's. */
export function addConnector(
  services: Services,
  { userId }: SessionRow,
  connector: NewConnector,
): Promise<AddedConnector> {
  return services.platform.surface === "web"
    ? addPersonal(services, userId, connector)
    : addShared(services, connector);
}

async function addPersonal(
  services: Services,
  userId: string | null,
  connector: NewConnector,
): Promise<AddedConnector> {
  // Checked before anything is saved, since a personal connector needs an owner.
  if (userId === null) throw new Error("This conversation has no account to add it to.");
  const { personalConnectors } = services;
  const { id, name, type, url } = connector;
  const rest = { args: [], env: {}, headers: {}, enabled: true, disabledTools: [] };
  await personalConnectors.save(userId, { id, name, type, url, ...rest }, true);
  // Only a computer of the person's reaches other addresses, once it has learned of the connector.
  if (!(await isPublic(url))) await lentSoon(services, userId, id);
  // Runs even if no computer lent the address in time; the status then tells how it went.
  const status = await personalConnectors.test(userId, id);
  return added("their own connectors (Customize › Connectors › Your connectors)", status);
}

async function addShared(
  services: Services,
  { name, type, url }: NewConnector,
): Promise<AddedConnector> {
  const { settings, connectors } = services;
  // `hasOwn` keeps inherited names such as `constructor` from counting as taken.
  if (Object.hasOwn(settings.effective.mcpServers, name)) {
    throw new Error(`A connector called ${name} exists already: choose another name.`);
  }
  await writeSettings(services, () => settings.set("global", ["mcpServers", name], { type, url }));
  // Has to come after the write and before the test, so that the connectors take up the new entry
  // before it is asked for by name.
  connectors.sync();
  const status = await connectors.test(name);
  if (!status) throw new Error("It was added, but the connectors did not reload.");
  return added("Settings › Connectors", status);
}

/**
 * Turns the check into a yes or no: any rejection, whatever its cause, counts as not public and
 * leads to the wait.
 */
const isPublic = (url: string) =>
  assertPublicHost(new URL(url).hostname, false).then(
    () => true,
    () => false,
  );

function added(where: string, { name, state, error, tools }: McpServerStatus): AddedConnector {
  // Tools that are switched off are left out, and the rest get the names that a model calls them
  // by: `read.all` of `mail` becomes `mcp__mail__read_all`.
  const enabled = tools.filter((tool) => tool.enabled);
  return {
    where,
    state,
    ...(error !== undefined && { error }),
    tools: enabled.map((tool) => mcpToolName(name, tool.name)),
  };
}
