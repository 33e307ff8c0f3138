import { ProviderShare, type ShareTerms } from "@velmora/protocol/models";
import { z } from "zod";

/** One provider that was lent to somebody, as the sharer keeps it among the secrets. */
export const ShareRecord = ProviderShare.omit({ providerName: true, online: true }).extend({
  relayUrl: z.string(),
  roomId: z.string(),
  hostToken: z.string(),
  /** The code's, until it is redeemed. */
  inviteSecret: z.string().optional(),
  /** The recipient's own, from then on. */
  memberSecret: z.string().optional(),
  /** The only device that may use the share, by its lasting public key. */
  recipientKey: z.string().optional(),
});
export type ShareRecord = z.infer<typeof ShareRecord>;

/** Why the share can't run a request now, or null. */
export function refusalOf(share: ShareRecord, now: number): string | null {
  const { state, endedReason, endsAt, maxTokens, usedTokens, maxCostUsd, usedCostUsd } = share;
  if (state !== "active") return endedReason ?? "This share has ended.";
  if (endsAt !== null && now >= endsAt) return "Its time is up.";
  if (maxTokens !== null && usedTokens >= maxTokens) return "Its token limit is used up.";
  if (maxCostUsd !== null && usedCostUsd >= maxCostUsd) return "Its spend limit is used up.";
  return null;
}

/** Why the share has to end by now, or null. */
export function endOf({ state, codeExpiresAt, endsAt }: ShareRecord, now: number): string | null {
  if (state === "pending" && now >= codeExpiresAt) return "The code was not redeemed in time.";
  if (state === "active" && endsAt !== null && now >= endsAt) return "Its time is up.";
  return null;
}

/** The share as its recipient sees it. */
export function termsOf(share: ShareRecord, sharer: string, provider = "A provider"): ShareTerms {
  const { endsAt, maxTokens, maxCostUsd, maxPlanPercent = null, usedTokens, usedCostUsd } = share;
  return {
    ...{ sharer, provider, endsAt, maxTokens, maxCostUsd, maxPlanPercent, usedTokens },
    usedCostUsd: Math.round(usedCostUsd * 10_000) / 10_000,
  };
}
