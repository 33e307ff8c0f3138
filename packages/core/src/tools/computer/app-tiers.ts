/*
 * Orders the access tiers so that code can compare them, view lowest and full highest, and words
 * tiers and grants for the model to read.
 */
import type { AppGrant, AppTier } from "@velmora/protocol/computer";

export const TIER_RANK: Readonly<Record<AppTier, number>> = { view: 0, click: 1, full: 2 };

export const TIER_WORDS: Readonly<Record<AppTier, string>> = {
  view: "view only (screenshots)",
  click: "click only (left clicks and scrolling)",
  full: "full",
};

export const grantList = (grants: readonly AppGrant[]): string =>
  grants.map(({ app, tier }) => `${app.name} (${TIER_WORDS[tier]})`).join(", ");
