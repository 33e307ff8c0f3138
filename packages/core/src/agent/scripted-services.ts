/*
 * Stands in for the neighbours of a chat service, so that a test runs without providers, limits,
 * folders or shared sessions. Lookups resolve to null, undefined or empty lists, and calls that
 * would have to hand over something real reject with a message. scriptedChat spreads this object
 * first, then its own entries and the test's options. That spread is shallow, so a test that
 * changes one method of a group must copy the group's other methods too.
 */
import { DEFAULT_COOP_SETTINGS } from "@velmora/protocol/coop";
import { defaultUserPrefs } from "@velmora/protocol/prefs";
import { ModelUnavailableError } from "../providers/model-unavailable.ts";
import { noHooks } from "./hooks/command-hooks.ts";
import type { ChatServiceDeps } from "./ports.ts";
import { scriptedToolServices } from "./scripted-tool-services.ts";

/**
 * For tests: the neighbours of conversations, which offer nothing and limit nothing. No tool may
 * run, since none of them says that it may. A test replaces those that it is about.
 */
export const scriptedServices: Pick<
  ChatServiceDeps,
  | "models"
  | "limits"
  | "recordUsage"
  | "person"
  | "coop"
  | "toolServices"
  | "hooks"
  | "extensions"
  | "memory"
  | "media"
  | "folders"
> = {
  models: {
    resolve: async (ref) => {
      throw new ModelUnavailableError(`The provider for ${ref} is not configured.`);
    },
    listModels: async () => [],
    firstAvailable: async () => undefined,
    avoidSwap: (ref) => ref,
    agentTurn: async () => () => {},
  },
  limits: {
    // Without an `error` field, UsageGate.limitError goes on to call `release`, so even an
    // unlimited admission needs one.
    admit: async () => ({ release: () => {} }),
    // Null is the answer that lets UsageGate.backgroundAllowed say yes; an error object here would
    // turn background requests off.
    check: async () => null,
    warnings: async () => [],
  },
  recordUsage: () => {},
  person: async () => ({ prefs: defaultUserPrefs(), name: "", safeguards: "inherit" }),
  coop: {
    isShared: () => false,
    rootOf: (sessionId) => sessionId,
    participant: () => null,
    list: () => [],
    settings: () => DEFAULT_COOP_SETTINGS,
    sharedCapReached: () => null,
  },
  toolServices: scriptedToolServices,
  hooks: { forSession: async () => noHooks },
  extensions: async () => ({ skills: [], commands: [], agents: [] }),
  memory: { digest: async () => null, turnEnded: () => {} },
  media: {
    areaNote: async () => {
      throw new Error(
        "No image model is available. An admin adds one in Settings › Image providers.",
      );
    },
    modelLists: async () => ({}),
  },
  folders: {
    open: async () => null,
    forAttachments: async () => null,
    context: async () => null,
    git: async () => null,
    moveTarget: async () => {
      throw new Error("This session can’t change folder.");
    },
    openFrom: async () => {
      throw new Error("This session cannot change folder.");
    },
  },
};
