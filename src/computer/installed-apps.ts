import type { ComputerApp } from "@velmora/protocol/computer";
import { appCategory } from "./apps/app-category.ts";
import type { CallHelper, HelperApp } from "./helper/helper-types.ts";

const FRESH_MS = 30_000;
const MOST_FOUND = 200;

/** The apps on this computer. Listing them takes a while, so the list is kept for a moment. */
export class InstalledApps {
  readonly #call: CallHelper;
  readonly #now: () => number;
  #known: { readonly at: number; readonly apps: readonly HelperApp[] } | null = null;

  constructor(call: CallHelper, now: () => number) {
    this.#call = call;
    this.#now = now;
  }

  async list(): Promise<readonly HelperApp[]> {
    if (this.#known && this.#now() - this.#known.at < FRESH_MS) return this.#known.apps;
    const { apps } = await this.#call("apps.list", { installed: true });
    this.#known = { at: this.#now(), apps };
    return apps;
  }

  /** Another app runs now. */
  changed(): void {
    this.#known = null;
  }

  /** For the person's own choice of apps. */
  async find(query: string): Promise<ComputerApp[]> {
    const wanted = query.trim().toLowerCase();
    return (await this.list())
      .filter(({ id, name }) => appCategory(id) !== "system" && name.toLowerCase().includes(wanted))
      .toSorted((a, b) => a.name.localeCompare(b.name))
      .slice(0, MOST_FOUND)
      .map(({ id, name }) => ({ id, name }));
  }
}

/** The app that is meant by a name or an id, however roughly. */
export function matchApp<App extends ComputerApp>(
  apps: readonly App[],
  asked: string,
): App | undefined {
  const wanted = asked
    .trim()
    .toLowerCase()
    .replace(/\.app$/, "");
  const named = apps.map((app) => ({ app, name: app.name.trim().toLowerCase() }));
  const found =
    named.find(({ app }) => app.id.trim().toLowerCase() === wanted) ??
    named.find(({ name }) => name === wanted) ??
    named.find(({ name }) => name.startsWith(wanted)) ??
    named.find(({ name }) => name.includes(wanted));
  return found?.app;
}
