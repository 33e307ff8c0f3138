/*
 * Gathers what the agent's tools need from the backend into one object. Many entries just bind the
 * services to a function kept elsewhere, so tools pass a session and arguments without ever
 * holding the services. The computer is chosen once, when the object is built, whereas the
 * decisions setting is read anew on each use.
 */
import { participantKeyId } from "@velmora/protocol/coop";
import type { ToolServices } from "../../agent/tool-services.ts";
import type { Services } from "../services.ts";
import { resolveRefs } from "../settings/resolve-refs.ts";
import { addConnector } from "./add-connector.ts";
import { ChatSandboxes } from "./chat-sandboxes.ts";
import { connectorTools } from "./connector-tools.ts";
import { permissionContext } from "./permission-context.ts";
import { reach } from "./reach.ts";
import { rememberProjectRule, rememberRule } from "./remember-rule.ts";
import { sessionBrowser } from "./session-browser.ts";
import { sessionComputer } from "./session-computer.ts";
import { openFolder } from "./session-folder.ts";
import { mediaTool } from "./session-media.ts";

export function toolServices(services: Services): ToolServices {
  const { platform, settings, blobs, workspaces, memory } = services;
  // One instance stands behind both sandbox entries, so they share its state. Its functions are
  // handed out detached, so they must work without being called on the object.
  const sandboxes = new ChatSandboxes(services);
  return {
    permissionContext: (session) => permissionContext(services, session),
    reach: (session, path) => reach(services, session, path),
    rememberProjectRule: (session, rule) => rememberProjectRule(services, session, rule),
    rememberRule: (userId, rule) => rememberRule(services, userId, rule),
    hookError: (sessionId, message) =>
      platform.logger.error(`hook failed in session ${sessionId}: ${message}`),

    workspace: (session) => openFolder(services, session),
    chatSandboxAvailable: sandboxes.available,
    chatSandbox: sandboxes.open,
    // Cuts each workspace down to its id and name, so roots and hosts don't go along.
    folders: async (userId) =>
      (await workspaces.list(userId)).map(({ id, name }) => ({ id, name })),

    mcpTools: (session, options) => connectorTools(services, session, options),
    lentTools: async ({ id }) => {
      // Null for a participant whose id holds no key, such as account:bob, who then lends nothing.
      const keyId = participantKeyId(id);
      // Lets lent tools keep images in this backend's blobs; they get back the hash to refer to
      // them by.
      const storeImage = async (bytes: Uint8Array, mime: string) =>
        (await blobs.put(bytes, mime)).sha256;
      return keyId === null ? [] : services.lentTools(keyId, storeImage);
    },
    addConnector: (session, connector) => addConnector(services, session, connector),

    computer: sessionComputer(services),
    browser: sessionBrowser(services),

    images: mediaTool(services.images),
    videos: mediaTool(services.videos),
    audio: mediaTool(services.audio),
    // Access is worked out per request from the session, not once for the object.
    memoryTools: async (session) => memory.tools(session, memory.access(session)),
    decisions: { service: services.decisions, uses: () => settings.effective.decisions },
    usage: services.usageSource,
    search: services.search,
    fetch: services.fetch,
    resolveRefs: (text) => resolveRefs(services, text),
  };
}
