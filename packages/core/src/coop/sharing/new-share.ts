/*
 * Checks whether a provider may be shared on the wanted terms and, if so, builds the record of a
 * new, still pending share. The checks run first and throw; the relay room is created only once
 * they have all passed, so a refused wish leaves no room behind. The record starts with zero use,
 * and its limits are the ones that `LentRequests` later holds each request to. Nothing is stored
 * here: the caller gets the record.
 */
import { randomUUID } from "node:crypto";
import {
  PLAN_USAGE_TYPES,
  SHAREABLE_PLAN_TYPES,
  SHAREABLE_PROVIDER_TYPES,
} from "@velmora/protocol/models";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { HandlerInput } from "@velmora/protocol/rpc/jsonrpc";
import type { Clock } from "../../clock.ts";
import { isLocalServer } from "../../providers/model-server.ts";
import { newInviteSecret } from "../../relay/invite-secret.ts";
import type { createRoom } from "../../relay/relay-rooms.ts";
import type { LentRequestsDeps } from "./lent-requests.ts";
import { SHARE_CODE_TTL_MS } from "./share-code.ts";
import { type LentProvider, offeredModels, type ShareOfferDeps } from "./share-offer.ts";
import type { ShareRecord } from "./share-record.ts";

export type NewShare = HandlerInput<AppContract, "shares.create">;

export interface NewShareDeps extends ShareOfferDeps, Pick<LentRequestsDeps, "planUsedPercent"> {
  /** Null where the relay is turned off. */
  readonly relayUrl: () => string | null;
  readonly createRoom: typeof createRoom;
  readonly clock: Pick<Clock, "now">;
}

/** Fails with a sentence for the admin who wants to share. */
export async function newShare(deps: NewShareDeps, wanted: NewShare): Promise<ShareRecord> {
  const provider = deps.provider(wanted.providerId);
  if (!provider) throw new Error("That provider is not configured here.");
  await refuseUnshareable(deps, provider, wanted);
  const relayUrl = deps.relayUrl();
  if (relayUrl === null) {
    throw new Error(
      "Sharing needs the co-op relay, which is turned off here (VELMORA_COOP_RELAY).",
    );
  }
  // The wish is filtered as the finished share would be, so a share that could offer no model at
  // all is refused now. The message depends on whether a spend limit was set.
  if ((await offeredModels(deps, wanted)).length === 0) {
    throw new Error(
      wanted.maxCostUsd === null
        ? "None of these models is available."
        : "None of these models has a price Velmora knows, so a spend limit can’t be kept. Set a token limit instead, or set prices in Settings › Models.",
    );
  }

  const room = await deps.createRoom(relayUrl);
  const { providerId, label, models, durationMs } = wanted;
  const { maxTokens, maxCostUsd, maxPlanPercent = null } = wanted;
  // One reading serves all times, so the duration runs from creation and not from first use:
  // 3,600,000 ms ends the share an hour after `createdAt`. A null duration sets no end.
  const createdAt = deps.clock.now();
  return {
    id: randomUUID(),
    providerId,
    label: label.trim() || "Someone",
    models,
    createdAt,
    codeExpiresAt: createdAt + SHARE_CODE_TTL_MS,
    endsAt: durationMs === null ? null : createdAt + durationMs,
    ...{ maxTokens, maxCostUsd, maxPlanPercent },
    ...{ usedTokens: 0, usedCostUsd: 0, requests: 0, lastUsedAt: null },
    state: "pending",
    relayUrl,
    ...room,
    inviteSecret: newInviteSecret(),
  };
}

/**
 * Throws at the first rule that fails and otherwise returns nothing. Rules that need no waiting
 * come before the plan usage is asked for, except the one on local servers.
 */
async function refuseUnshareable(
  { planUsedPercent }: NewShareDeps,
  provider: LentProvider,
  { acceptPlanTerms, maxPlanPercent }: NewShare,
): Promise<void> {
  const { name, type, baseUrl } = provider;
  if (!SHAREABLE_PROVIDER_TYPES.includes(type)) {
    throw new Error(`${name} can't be shared: only providers paid per use with your own key can.`);
  }
  if (SHAREABLE_PLAN_TYPES.includes(type) && !acceptPlanTerms) {
    throw new Error(
      `Sharing ${name} needs your confirmation that you accept the risk to your plan.`,
    );
  }
  // A missing or zero limit skips this. Usage is asked only of types known to report it, and a
  // null answer is refused here because `LentRequests` would refuse every request for as long as
  // it can't read the usage.
  if (maxPlanPercent) {
    const isTold = PLAN_USAGE_TYPES.includes(type) && (await planUsedPercent(provider)) !== null;
    if (!isTold) {
      throw new Error(
        `${name} doesn’t report how much of its allowance is used, so that limit can’t be kept. Set a token limit instead.`,
      );
    }
  }
  if (isLocalServer(baseUrl)) {
    throw new Error(
      `${name} runs on this computer or its network: only hosted providers can be shared.`,
    );
  }
}
