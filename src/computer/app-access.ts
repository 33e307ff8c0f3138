/*
 * Decides which apps a session may use, and how far. `prepare` looks up the names that the agent
 * gives and notes in the session what may be offered; an answer then comes in through `grant`, or
 * through `relayedGrant`, which first holds it against that offer. `allowNamed` needs no offer but
 * works for this computer's backend only. Each way reads the settings and installed apps afresh
 * and keeps to the category's highest tier, and grants are kept in the session, or also in the
 * settings when they are to last.
 */
import type { AppGrant, AppTier, ComputerSettings, PreparedApp } from "@velmora/protocol/computer";
import { THIS_COMPUTER } from "@velmora/protocol/computer";
import { appPolicy } from "./app-policy.ts";
import { appCategory, atLeast, maxTier } from "./apps/app-category.ts";
import { type InstalledApps, matchApp } from "./installed-apps.ts";
import type { ComputerSession } from "./session-state.ts";

/**
 * The tier is only a wish: it can be lowered on the way to a grant, but never raised.
 */
export interface AskedGrant {
  readonly id: string;
  readonly tier: AppTier;
}

export interface AppAccessDeps {
  readonly installed: InstalledApps;
  readonly settings: () => Promise<ComputerSettings>;
  /**
   * Takes a function from the settings as they are to the new ones, so a change builds on the
   * current state and not on a copy read earlier.
   */
  readonly change: (change: (settings: ComputerSettings) => ComputerSettings) => Promise<unknown>;
  readonly changed: () => void;
}

/** How a session comes to the apps that it may use. */
export class AppAccess {
  readonly #deps: AppAccessDeps;

  constructor(deps: AppAccessDeps) {
    this.#deps = deps;
  }

  /** Finds the apps that the agent names, with what a card may offer for each. */
  async prepare(
    session: ComputerSession,
    names: readonly string[],
  ): Promise<{ readonly apps: readonly PreparedApp[]; readonly unknown: readonly string[] }> {
    const settings = await this.#deps.settings();
    const policy = appPolicy(settings, session);
    const installed = await this.#deps.installed.list();
    const apps = new Map<string, PreparedApp>();
    const unknown: string[] = [];
    for (const asked of names) {
      const found = matchApp(installed, asked);
      if (!found) unknown.push(asked);
      // Two names for the same app give one entry, in the place of the first.
      if (!found || apps.has(found.id)) continue;
      const { id, name } = found;
      const category = appCategory(id);
      apps.set(id, {
        app: { id, name },
        category,
        tier: maxTier(category),
        maxTier: maxTier(category),
        denied: settings.denied.some((app) => app.id === id),
        granted: policy.tier(id),
      });
    }
    // Apps that are denied or have no tier at all stay in the result, so that they can be shown,
    // but are not offered.
    const offered = [...apps.values()].flatMap(({ app, denied, maxTier: most }) =>
      denied || !most ? [] : [[app.id, most] as const],
    );
    // Each call replaces the whole offer, so what an earlier one offered and this one doesn't can
    // no longer be granted by relay.
    session.offered = new Map(offered);
    return { apps: [...apps.values()], unknown };
  }

  /** The answer to a card, which the person gave in a window of this computer. */
  async grant(
    session: ComputerSession,
    asked: readonly AskedGrant[],
    always: boolean,
  ): Promise<AppGrant[]> {
    const { denied } = await this.#deps.settings();
    const installed = await this.#deps.installed.list();
    const allowed: AppGrant[] = [];
    for (const { id, tier } of asked) {
      const app = installed.find((one) => one.id === id);
      const most = maxTier(appCategory(id));
      // An app that was removed or denied since it was asked for is passed over without an error;
      // the caller sees it missing from the result.
      if (!app || !most || denied.some((one) => one.id === id)) continue;
      // Asked for "full", a terminal gets "click", its most; asked for "view", it gets "view".
      const grant = { app: { id, name: app.name }, tier: atLeast(most, tier) ? tier : most };
      session.grants.set(id, grant);
      allowed.push(grant);
    }
    if (always && allowed.length > 0) {
      // Kept under the session's backend, so lasting grants made through one backend don't count
      // for another.
      await this.#deps.change((settings) => withLasting(settings, session.backend, allowed));
    }
    this.#deps.changed();
    return allowed;
  }

  /** The same, given on another device: the backend relays it, and may add nothing of its own. */
  async relayedGrant(
    session: ComputerSession,
    asked: readonly AskedGrant[],
    always: boolean,
  ): Promise<string[]> {
    // An id that was never offered drops out here, and a tier above the offered one is lowered to
    // it.
    const offered = asked.flatMap(({ id, tier }) => {
      const most = session.offered.get(id);
      return most ? [{ id, tier: atLeast(most, tier) ? tier : most }] : [];
    });
    // `grant` checks again, since an app may have been denied or removed after it was offered.
    const allowed = (await this.grant(session, offered, always)).map(({ app }) => app.id);
    // An offer is good for one grant: the same answer relayed twice allows nothing the second
    // time. What was refused stays on offer.
    for (const id of allowed) session.offered.delete(id);
    return allowed;
  }

  /** For apps that the person named themselves. Only this computer's backend is believed that. */
  async allowNamed(session: ComputerSession, ids: readonly string[]): Promise<string[]> {
    if (session.backend !== THIS_COMPUTER) return [];
    const settings = await this.#deps.settings();
    const installed = await this.#deps.installed.list();
    const allowed: string[] = [];
    for (const id of ids) {
      const app = installed.find((one) => one.id === id);
      const tier = maxTier(appCategory(id));
      const isDenied = settings.denied.some((one) => one.id === id);
      // An app that is already usable is skipped too, so a lower tier that the person chose isn't
      // raised to the highest. It is then missing from the result, although the session may use
      // it.
      if (!app || !tier || isDenied || appPolicy(settings, session).tier(id)) continue;
      session.grants.set(id, { app: { id, name: app.name }, tier });
      allowed.push(id);
    }
    if (allowed.length > 0) this.#deps.changed();
    return allowed;
  }
}

function withLasting(
  settings: ComputerSettings,
  backend: string,
  grants: readonly AppGrant[],
): ComputerSettings {
  // A new lasting grant takes the place of the older one for the same app, so each app is listed
  // once, even when its tier goes down.
  const others = (settings.always[backend] ?? []).filter(
    ({ app }) => !grants.some((grant) => grant.app.id === app.id),
  );
  return { ...settings, always: { ...settings.always, [backend]: [...others, ...grants] } };
}
