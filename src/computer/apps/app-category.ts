import type { AppCategory, AppTier } from "@velmora/protocol/computer";
import { LINUX_APPS } from "./linux-apps.ts";
import { MAC_APPS } from "./mac-apps.ts";
import { WINDOWS_APPS } from "./windows-apps.ts";

/** The ids of known apps. One that ends in ".", "-" or ":" stands for all that begin so. */
export type AppCatalogue = Readonly<Record<Exclude<AppCategory, "other">, readonly string[]>>;

/** What kind of app an id stands for, whatever system it is from. */
export function appCategory(id: string): AppCategory {
  const wanted = id.toLowerCase();
  for (const catalogue of [MAC_APPS, WINDOWS_APPS, LINUX_APPS]) {
    for (const [category, entries] of Object.entries(catalogue)) {
      if (entries.some((entry) => matches(wanted, entry.toLowerCase()))) {
        return category as AppCategory;
      }
    }
  }
  return "other";
}

const matches = (id: string, entry: string) =>
  /[.\-:]$/.test(entry) ? id.startsWith(entry) : id === entry;

/**
 * The most that a person can allow in such an app, which is also what a card proposes. A terminal or
 * an editor that the agent could type in would run commands behind the permission rules.
 */
export function maxTier(category: AppCategory): AppTier | null {
  switch (category) {
    case "system":
      return null;
    case "terminal":
    case "ide":
      return "click";
    default:
      return "full";
  }
}

/** Links in messages may be somebody's trap. */
export const isLinkSensitive = (category: AppCategory) =>
  category === "mail" || category === "messaging";

const RANK: Readonly<Record<AppTier, number>> = { view: 0, click: 1, full: 2 };

export const atLeast = (held: AppTier, needed: AppTier) => RANK[held] >= RANK[needed];
