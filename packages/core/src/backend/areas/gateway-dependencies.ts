/*
 * Gathers what joined sessions need: the relay, the person's profile and models, usage limits,
 * files and the tools that they can lend. Most of it is asked per user, with the user's id handed
 * in on each call. Events for a mirrored session go to the windows of that one person, and lent
 * tools are run through a function of their own.
 */
import { APP } from "@velmora/protocol/app";
import type { CoopGatewayDeps } from "../../coop/gateway/gateway-deps.ts";
import type { LendableTool } from "../../coop/peer-lane/peer-handlers.ts";
import { isOf } from "../clients/connection.ts";
import { coopSecrets } from "../coop/coop-secrets.ts";
import { guestProfile } from "../coop/guest-profile.ts";
import { runLentTool } from "../coop/lent-call.ts";
import { coopRelayUrl } from "../coop/relay.ts";
import { saveCoopCopy } from "../coop/save-copy.ts";
import { modelOp } from "../error-wrappers.ts";
import type { Services } from "../services.ts";

/** What joined sessions take from the rest of the backend. */
export function gatewayDependencies(services: Services): CoopGatewayDeps {
  // These are taken right away, so their areas have to be built before this is called. Providers,
  // usage limits and broadcasts are looked up later, inside the callbacks.
  const { platform, database, coopTransport, blobs, blobAccess, groups } = services;
  return {
    database,
    relayUrl: () => coopRelayUrl(platform),
    transport: coopTransport,
    secrets: coopSecrets(services),
    profile: (userId) => guestProfile(services, userId),
    version: APP.version,
    windows: windowsOf(services),
    models: { resolve: (ref, userId) => modelOp(() => services.providers.resolve(ref, userId)) },
    // Null means that no limit stands in the way; otherwise the message says which one does.
    limit: async (userId) => (await services.usageLimits.check(userId))?.message ?? null,
    recordUsage: (entry) => services.recordUsage(entry),
    connectorTools: (userId) => ownConnectorTools(services, userId),
    blobs: {
      has: (sha256) => blobs.info(sha256) !== undefined,
      // Hands back just the hash, which is the key that `has` above looks for.
      put: async (bytes, mime) => (await blobs.put(bytes, mime)).sha256,
    },
    rights: platform.surface === "web" ? blobAccess : null,
    // A group counts as owned if the lookup for that user finds it.
    ownsGroup: async (userId, groupId) => (await groups.get(userId, groupId)) !== undefined,
    saveCopy: (userId, { messages }, title) => saveCoopCopy(services, userId, messages, title),
    log: (message, error) => platform.logger.error(message, error),
  };
}

/** There is no session here to ask who may see it: what a mirror shows is its person's alone. */
function windowsOf(services: Services): CoopGatewayDeps["windows"] {
  // Worked out at each event, so windows opened since the last one are included. A person without
  // open windows gives an empty list, and the event goes nowhere.
  const windowsOfPerson = (userId: string) => [...services.connections].filter(isOf(userId));
  return {
    sessionChanged: (userId, summary) => {
      for (const { rpc } of windowsOfPerson(userId)) rpc.emit("sessions.changed", summary);
    },
    sessionRemoved: (userId, id) => {
      for (const { rpc } of windowsOfPerson(userId)) rpc.emit("sessions.removed", { id });
    },
    // Takes the way of the broadcasts instead of a direct emit, with the person's own connections
    // as the choice of receivers.
    runEvent: (userId, sessionId, seq, event) => {
      services.broadcasts.sessionEvent({ sessionId, seq, event }, isOf(userId));
    },
  };
}

/** On a server never those that everybody shares. */
async function ownConnectorTools(services: Services, userId: string): Promise<LendableTool[]> {
  const { platform, connectors, personalConnectors } = services;
  // A server asks for the tools of the person's own connectors. Elsewhere the connectors named in
  // the settings are the person's own, so those are asked.
  const tools =
    platform.surface === "web"
      ? await personalConnectors.tools(userId, [])
      : await connectors.tools([]);
  // The description has to be text: a tool "search" without one is described as "search".
  return tools.map((tool) => ({
    name: tool.name,
    description: typeof tool.description === "string" ? tool.description : tool.name,
    inputSchema: tool.inputSchema,
    readOnly: tool.readOnly,
    // Each entry keeps hold of its tool, so a caller needs just the input and a signal to stop the
    // call.
    call: (input, signal) => runLentTool(services, tool, input, signal),
  }));
}
