/*
 * Wraps a model source so that references to a guest’s model go to that guest’s computer and
 * others go on to the base. Resolving looks up the guest’s connection, takes the model’s
 * description from a map or asks the guest for it, and pairs it with an adapter on that
 * connection. The description outlives a single call, while the connection and the name are looked
 * up anew each time.
 */
import { parsePeerModelRef } from "@velmora/protocol/coop";
import type { ModelInfo } from "@velmora/protocol/models";
import { PeerContract } from "@velmora/protocol/rpc/peer-contract";
import type { ModelSource, ResolvedModel } from "../../agent/ports.ts";
import { messageOf } from "../../message-of.ts";
import { ModelUnavailableError } from "../../providers/model-unavailable.ts";
import { strictClient } from "../lanes/strict-client.ts";
import { type PeerClient, peerAdapter, peerProviderType } from "./peer-adapter.ts";

/** The guests who were let in and are connected now, by the keys of their computers. */
export interface ConnectedGuests {
  peerOf(keyId: string): PeerClient | null;
  peerName(keyId: string): string | null;
}

/**
 * An age of exactly 300,000 ms still counts as fresh; at 300,001 the guest is asked again.
 */
const DESCRIBED_MS = 5 * 60_000;
const DESCRIBE_TIMEOUT_MS = 30_000;

interface Description {
  readonly info: ModelInfo;
  readonly readAt: number;
}

/** The models of `base`, and with them those on the computers of guests. */
export function withPeerModels(
  base: ModelSource,
  guests: ConnectedGuests,
  now: () => number = Date.now,
): ModelSource {
  // Keyed by the full reference, which includes the guest’s key, so equal model names of two
  // guests stay apart.
  const descriptions = new Map<string, Description>();

  const resolvePeer = async (full: string, keyId: string, ref: string): Promise<ResolvedModel> => {
    const client = guests.peerOf(keyId);
    const name = guests.peerName(keyId);
    if (!client) {
      const whose = name === null ? "Their computer" : `${name}’s computer`;
      const message = `${whose} isn’t connected right now, so their own model can’t answer.`;
      throw new ModelUnavailableError(message);
    }
    let known = descriptions.get(full);
    if (!known || now() - known.readAt > DESCRIBED_MS) {
      // When this throws, nothing is stored: an outdated description isn’t used as a fallback, and
      // the next call asks again.
      const described = await describe(client, ref, peerModelLabel(name));
      const info = asPeerModel(described, full, keyId, ref);
      // Read after the wait, so the age counts from the guest’s answer and not from the question.
      known = { info, readAt: now() };
      descriptions.set(full, known);
    }
    // The name is asked for again, as it may have changed during the wait; if the guest has gone
    // by now, the earlier one serves.
    const label = peerModelLabel(guests.peerName(keyId) ?? name, known.info.displayName);
    return { adapter: peerAdapter(client, { keyId, ref, label }), info: known.info };
  };

  return {
    resolve: (full, userId) => {
      const peer = parsePeerModelRef(full);
      return peer ? resolvePeer(full, peer.keyId, peer.ref) : base.resolve(full, userId);
    },
    listModels: (userId) => base.listModels(userId),
    firstAvailable: () => base.firstAvailable(),
    // A guest’s model is kept whatever `current` is, without asking the base.
    avoidSwap: (ref, current) => (parsePeerModelRef(ref) ? ref : base.avoidSwap(ref, current)),
    // A guest's computer is none of the servers whose places are given out here.
    agentTurn: async (ref, ...turn) =>
      parsePeerModelRef(ref) ? () => {} : base.agentTurn(ref, ...turn),
  };
}

async function describe(client: PeerClient, ref: string, label: string): Promise<ModelInfo> {
  const signal = AbortSignal.timeout(DESCRIBE_TIMEOUT_MS);
  try {
    // Failures, the timeout among them, leave as ModelUnavailableError with the label in front, so
    // the reader learns whose model it was.
    return await strictClient(PeerContract, client).call("model.describe", { ref }, { signal });
  } catch (error) {
    throw new ModelUnavailableError(`${label} isn’t available: ${messageOf(error)}`);
  }
}

/** Which of the guest's devices runs the model concerns nobody here. */
function asPeerModel(
  { personal: _personal, ...info }: ModelInfo,
  full: string,
  keyId: string,
  ref: string,
): ModelInfo {
  // The host’s values come after the spread so that they win over what the guest sent under the
  // same keys.
  return { ...info, ref: full, providerId: peerProviderType(keyId), modelId: ref, hidden: false };
}

function peerModelLabel(name: string | null, displayName?: string): string {
  const model = name === null ? "A guest’s own model" : `${name}’s own model`;
  return displayName ? `${model} (${displayName})` : model;
}
