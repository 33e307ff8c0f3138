/*
 * Answers what a conversation asks of its surrounding services with neutral results, so that the
 * calling code needs no check for a service that isn't there. Questions get an empty list, null,
 * false or their own input back, and reports are dropped. Requests that can't be met, such as
 * resolving a model or moving to another folder, reject with a sentence instead. No state is kept
 * between calls.
 */
import { DEFAULT_COOP_SETTINGS } from "@velmora/protocol/coop";
import { defaultUserPrefs } from "@velmora/protocol/prefs";
import { ModelUnavailableError } from "../providers/model-unavailable.ts";
import { absentToolServices } from "./absent-tool-services.ts";
import type { ChatServiceDeps, SessionHooks } from "./ports.ts";

/**
 * Each hook answers the value that changes nothing: no `block` before a turn, no notes after a
 * tool, null at the stop.
 */
export const noHooks: SessionHooks = {
  onPrompt: false,
  beforeTurn: async () => ({}),
  beforeTool: async () => ({}),
  afterTool: async () => [],
  onStop: async () => null,
};

/**
 * Conversations of a backend that has no such service: nothing is offered, nothing is limited, and
 * no tool may run, since nobody could say that it may.
 */
export const absentServices: Pick<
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
    // Being async, it rejects instead of throwing at the call, so a caller that handles the
    // promise sees this failure like any other.
    resolve: async (ref) => {
      throw new ModelUnavailableError(`The provider for ${ref} is not configured.`);
    },
    listModels: async () => [],
    firstAvailable: async () => undefined,
    avoidSwap: (ref) => ref,
    agentTurn: async () => () => {},
  },
  limits: {
    // An admission still carries a `release`, so callers can give it back without asking whether
    // anything was counted.
    admit: async () => ({ release: () => {} }),
    check: async () => null,
    warnings: async () => [],
  },
  recordUsage: () => {},
  person: async () => ({ prefs: defaultUserPrefs(), name: "", safeguards: "inherit" }),
  coop: {
    isShared: () => false,
    // With no sharing, each session is its own root.
    rootOf: (sessionId) => sessionId,
    participant: () => null,
    list: () => [],
    settings: () => DEFAULT_COOP_SETTINGS,
    sharedCapReached: () => null,
  },
  toolServices: absentToolServices,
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
