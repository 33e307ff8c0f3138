import type { MessageError } from "@velmora/protocol/messages";
import type { UserPrefs } from "@velmora/protocol/prefs";
import type { SettingsSchema } from "@velmora/protocol/settings";
import type { ModelSource, UsageEntry } from "../../agent/ports.ts";
import { worthRemembering } from "../../decisions/worth-remembering.ts";
import type { TemplateOverrides } from "../../prompts/template.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { Database } from "../../store/database.ts";
import { decisionHelper } from "../decision-helper.ts";
import type { Services } from "../services.ts";

/** What the memory of people takes from the rest of the backend. */
export interface MemoryServiceDeps {
  readonly database: Database;
  readonly sessions: SessionRepo;
  /** False when a conversation surely holds nothing to remember, else null. */
  readonly worthRemembering: (transcript: string) => Promise<false | null>;
  readonly prefs: (userId: string) => UserPrefs;
  /** What models call the person. */
  readonly name: (userId: string) => string;
  readonly models: ModelSource;
  readonly settings: () => SettingsSchema;
  readonly promptOverrides: () => TemplateOverrides;
  /** What is remembered about the person is another now. */
  readonly changed: (userId: string) => void;
  readonly recordUsage: (request: Omit<UsageEntry, "mode" | "participant">) => void;
  /** The error of a usage limit that the person has reached, or null. */
  readonly limit: (userId: string) => Promise<MessageError | null>;
  readonly onError: (message: string, error: unknown) => void;
}

export function memoryDependencies(services: Services): MemoryServiceDeps {
  const { platform, database, sessions, settings, promptOverrides } = services;
  const { accounts, prefs, providers, broadcasts, usageLimits, recordUsage } = services;
  return {
    database,
    sessions,
    worthRemembering: async (transcript) => {
      const decisions = decisionHelper(services);
      return decisions && worthRemembering(decisions, transcript);
    },
    prefs: (userId) => prefs.get(userId),
    name: (userId) => prefs.get(userId).callMe.trim() || accounts.get(userId).name,
    models: providers,
    settings: () => settings.effective,
    promptOverrides: () => promptOverrides.current,
    changed: (userId) => broadcasts.emitToUser(userId, "memory.changed", {}),
    recordUsage: (request) => recordUsage({ ...request, mode: "chat" }),
    limit: (userId) => usageLimits.check(userId),
    onError: platform.logger.error,
  };
}
