/*
 * Turns the limits on an app into refusals whose texts tell the agent what it may do instead. Each
 * check returns silently when the action is allowed and throws ActionRefused otherwise, so callers
 * run them before sending input.
 */
import type { AppTier } from "@velmora/protocol/computer";
import { appCategory, atLeast, isLinkSensitive } from "../apps/app-category.ts";
import type { NamedApp } from "../helper/helper-types.ts";
import { ActionRefused } from "./action-result.ts";

const ASK_MORE = "Ask with ComputerAccess for more: the person can allow it on the card.";

export function requireTier({ name }: NamedApp, held: AppTier, needed: AppTier): void {
  if (atLeast(held, needed)) return;
  // A held tier of "full" isn't expected to fail, so whatever isn't "view" is described as
  // "click".
  const may = held === "view" ? "look at" : "click and scroll in";
  throw new ActionRefused(`You may only ${may} ${name}. ${ASK_MORE}`);
}

export function requireTyping({ name }: NamedApp, held: AppTier): void {
  if (held !== "full") throw new ActionRefused(`You may not type in ${name}. ${ASK_MORE}`);
}

export function requireNoPassword(isSecure: boolean): void {
  if (isSecure) throw new ActionRefused("That is a password field: you never type passwords.");
}

/** A link in a message may be somebody's trap. Null is no link, and an empty one has no known address. */
export function requireNoLink({ id, name }: NamedApp, link: string | null): void {
  // Compares with null, because an empty link must be refused too; its message just leaves out the
  // address.
  if (link === null || !isLinkSensitive(appCategory(id))) return;
  const address = link ? ` (${link})` : "";
  throw new ActionRefused(
    `That's a link in ${name}${address}: links in mail and messages aren't clicked. Check it with WebFetch, or ask the person.`,
  );
}
