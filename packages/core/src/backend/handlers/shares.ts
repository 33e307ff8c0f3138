/*
 * Lends model providers to other people and takes in those that others lend. The shares given out
 * are left to shareHost. Redeeming a code stores a link and a provider under the same id, and by
 * that id the terms of a received share are found again later.
 */
import { randomUUID } from "node:crypto";
import { redeemShareCode } from "../../coop/sharing/redeem-share-code.ts";
import { joinShare } from "../../coop/sharing/share-relay.ts";
import { cutText } from "../../cut-text.ts";
import { sharingName } from "../areas/provider-sharing-dependencies.ts";
import { coopRelayUrl } from "../coop/relay.ts";
import { failureAs } from "../error-wrappers.ts";
import type { HandlerFamily } from "../handler-family.ts";
import type { Services } from "../services.ts";

/**
 * Holds for the provider's and the sharer's name together, both of which come from the other side.
 */
const LONGEST_NAME = 120;

/** Model providers that one Velmora lends to another. */
export const shareHandlers: HandlerFamily = (services) => {
  const { shareHost, sharedLinks } = services;
  return {
    "shares.list": () =>
      failureAs("share_failed", "The shares can’t be read.", () => shareHost.list()),
    "shares.create": (wanted) =>
      failureAs("share_failed", "The share could not be made.", () => shareHost.create(wanted)),
    "shares.revoke": async ({ id }) => {
      await shareHost.revoke(id);
      return { ok: true };
    },
    "shares.forget": async ({ id }) => {
      await shareHost.forget(id);
      return { ok: true };
    },

    "shares.redeem": ({ code }) =>
      failureAs("share_failed", "The code could not be redeemed.", () => redeem(services, code)),
    "shares.received": async ({ providerId }) => {
      const unreadable = "The share’s details can’t be read.";
      // A link that can't be read is an error, whereas a provider without a link simply gives
      // null.
      const link = await failureAs("share_failed", unreadable, () => sharedLinks.get(providerId));
      if (!link) return null;
      const { share, ended } = link.terms;
      // While the share runs, the key `ended` is left out instead of being sent as undefined.
      return { terms: share, ...(ended !== undefined && { ended }) };
    },
  };
};

async function redeem({ platform, sharedLinks, providers }: Services, code: string) {
  const share = await redeemShareCode(code, {
    relayUrl: coopRelayUrl(platform),
    join: joinShare,
    ...sharingName(platform),
  });
  // The first eight characters of a UUID are the hex digits before its first hyphen, as in
  // shared-1b9d6bcd.
  const id = `shared-${randomUUID().slice(0, 8)}`;
  // Added before the provider is saved, so that no saved provider lacks its link.
  await sharedLinks.add(id, share);
  const { provider, sharer } = share.share;
  const draft = {
    id,
    type: "shared" as const,
    name: cutText(`${provider} (from ${sharer})`, LONGEST_NAME),
    // Nobody ever calls it.
    baseUrl: "velmora-share://relay",
    headers: {},
    enabled: true,
  };
  // A failed save takes the link back out, and the caller still gets the error of the save.
  return providers.save(draft).catch(async (error) => {
    await sharedLinks.remove(id);
    throw error;
  });
}
