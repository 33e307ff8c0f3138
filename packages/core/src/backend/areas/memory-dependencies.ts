/*
 * Connects the memory service to the sessions, accounts, models and limits of the backend, mostly
 * through small functions that look things up when called, so changed settings, prompts and names
 * take effect at once.
 */
import { worthRemembering } from "../../decisions/worth-remembering.ts";
import type { MemoryServiceDeps } from "../../memory/memory-service.ts";
import { decisionHelper } from "../decision-helper.ts";
import type { Services } from "../services.ts";

/** What the memory of people takes from the rest of the backend. */
export function memoryDependencies(services: Services): MemoryServiceDeps {
  const { platform, database, sessions, settings, promptOverrides } = services;
  const { accounts, prefs, providers, broadcasts, usageLimits, recordUsage } = services;
  return {
    database,
    sessions,
    // Reached through services at the time of the call, so coop need not exist yet when the memory
    // is built.
    isShared: (sessionId) => services.coop.isShared(sessionId),
    worthRemembering: async (transcript) => {
      // Asked anew for each transcript, because helpers can be switched off or become unready.
      // Without a helper its empty answer is passed on, and no model is asked.
      const decisions = decisionHelper(services);
      return decisions && worthRemembering(decisions, transcript);
    },
    prefs: (userId) => prefs.get(userId),
    // A name of blanks only is trimmed to nothing and falls back to the account's name.
    name: (userId) => prefs.get(userId).callMe.trim() || accounts.get(userId).name,
    models: providers,
    settings: () => settings.effective,
    promptOverrides: () => promptOverrides.current,
    changed: (userId) => broadcasts.emitToUser(userId, "memory.changed", {}),
    // Work for the memory is booked under chat, whatever mode the request carried.
    recordUsage: (request) => recordUsage({ ...request, mode: "chat" }),
    limit: (userId) => usageLimits.check(userId),
    onError: platform.logger.error,
  };
}
