import type { AppGrant, AppTier, ComputerApp, ComputerSettings } from "@velmora/protocol/computer";
import { appCategory, maxTier } from "./apps/app-category.ts";
import type { ComputerSession } from "./session-state.ts";

/** What a session may do in each app, as the person's settings are now. */
export interface AppPolicy {
  /** All apps but the denied ones, instead of those that were granted. */
  readonly isFull: boolean;
  /** Empty in full control. */
  readonly grants: readonly AppGrant[];
  readonly denied: readonly ComputerApp[];
  /** Null for an app that may not be used. */
  tier(id: string): AppTier | null;
}

export function appPolicy(settings: ComputerSettings, session: ComputerSession): AppPolicy {
  const { denied, mode, always } = settings;
  const isUsable = (id: string) =>
    maxTier(appCategory(id)) !== null && !denied.some((app) => app.id === id);
  if (mode === "full") {
    return { isFull: true, grants: [], denied, tier: (id) => (isUsable(id) ? "full" : null) };
  }
  const lasting = always[session.backend] ?? [];
  const grants = new Map(lasting.map((grant) => [grant.app.id, grant]));
  for (const [id, grant] of session.grants) grants.set(id, grant);
  const usable = [...grants.values()].filter(({ app }) => isUsable(app.id));
  return {
    isFull: false,
    grants: usable,
    denied,
    tier: (id) => usable.find(({ app }) => app.id === id)?.tier ?? null,
  };
}
