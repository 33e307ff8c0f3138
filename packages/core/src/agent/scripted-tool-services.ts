/*
 * Supplies tool services that find nothing: lists are empty, optional services are null, and an
 * action that needs something real rejects with a plain message. scriptedServices passes the
 * object on as `toolServices`, and a test can spread parts of it to change single methods.
 */
import { SettingsSchema } from "@velmora/protocol/settings";
import type { MediaTool, ToolServices } from "./tool-services.ts";

const noMedia: MediaTool = {
  available: async () => false,
  generate: () => missing("This Velmora makes no media."),
};

/**
 * Being async, it turns the throw into a rejected promise, so callers meet the failure where they
 * await; `Promise<never>` fits whatever result type a method promises.
 */
async function missing(message: string): Promise<never> {
  throw new Error(message);
}

/** For tests: no folder, nothing outside, and no rules. A test replaces what it is about. */
export const scriptedToolServices: ToolServices = {
  permissionContext: () => missing("The permissions of this session are missing."),
  reach: async () => {},
  rememberProjectRule: async () => {},
  rememberRule: () => {},
  hookError: () => {},
  workspace: async () => null,
  chatSandboxAvailable: () => false,
  chatSandbox: () => missing("Chats here have no sandbox."),
  folders: async () => [],
  mcpTools: async () => [],
  lentTools: async () => [],
  addConnector: () => missing("This Velmora has no connectors."),
  computer: null,
  browser: null,
  images: noMedia,
  videos: noMedia,
  audio: noMedia,
  memoryTools: async () => [],
  decisions: {
    service: {
      // Keeps endsAsking from calling `ask`, so it judges by the text's closing question mark
      // instead.
      ready: () => false,
      ask: async () => null,
      decide: () => missing("Decision models are turned off on this server."),
      approvedOne: () => {},
      compared: () => {},
    },
    uses: () => SettingsSchema.parse({}).decisions,
  },
  usage: { offered: () => false, report: async () => null },
  search: { search: () => missing("This Velmora can’t search the web.") },
  fetch: () => missing("This Velmora can’t reach the network."),
  resolveRefs: async (text) => text,
};
