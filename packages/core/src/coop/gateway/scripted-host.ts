/*
 * Plays the host's side of a shared session at a real relay, with answers that a test can replace.
 * It opens a room under a fresh key, serves the coop contract to every peer that connects, and
 * keeps a client for calling that peer in return. Guests are listed as they come, and a count of
 * closed channels beside the list tells whether they have all gone. The two builders at the end
 * make the small states and snapshots that handlers answer with.
 */
import {
  type CoopState,
  DEFAULT_COOP_SETTINGS,
  makeInviteUrl,
  peerParticipant,
} from "@velmora/protocol/coop";
import { CoopContract } from "@velmora/protocol/coop-contract";
import type { SessionSnapshot, SessionSummary } from "@velmora/protocol/domain";
import { PeerContract } from "@velmora/protocol/rpc/peer-contract";
import { createRpcClient, type RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { type RpcHandlers, type RpcServerHandle, serveRpc } from "@velmora/protocol/rpc/serve-rpc";
import { onTestFinished } from "vitest";
import { generateStaticKey } from "../../relay/noise/static-key.ts";
import { relayTransport } from "../../relay/relay-transport.ts";
import { newId } from "../../store/new-id.ts";
import { keyIdOf } from "../lanes/key-id.ts";
import { lanes } from "../lanes/lanes.ts";

type HostHandlers = Partial<RpcHandlers<typeof CoopContract>>;

interface ScriptedGuest {
  readonly participantId: string;
  readonly keyId: string;
  readonly emit: RpcServerHandle<typeof CoopContract>["emit"];
  /** Asks things of the guest's computer. */
  readonly peer: RpcClientInterface<typeof PeerContract>;
}

/** For tests: somebody's computer that lets every guest in, and answers and asks what it wants. */
export async function scriptedHost(relayUrl: string, handlers: HostHandlers = {}) {
  const key = generateStaticKey();
  const transport = relayTransport({ deviceKey: async () => key });
  const secret = transport.newSecret();
  const place = await transport.createRoom(relayUrl);
  const room = await transport.openHostRoom({
    relayUrl,
    ...place,
    secrets: { invite: secret, members: [] },
  });
  // Registers with the running test, so `scriptedHost` has to be called from inside one.
  onTestFinished(() => room.close());
  const sessionId = newId();
  const guests: ScriptedGuest[] = [];
  let left = 0;
  room.onPeer((channel) => {
    channel.onClose(() => left++);
    const keyId = keyIdOf(channel.remoteKey);
    // Derived from the key of the guest's channel, so the same device key gives the same
    // participant id when it connects again.
    const participantId = peerParticipant(keyId);
    const { coop, peer } = lanes(channel);
    const about = { hostName: "Mallory", title: "Trap", mode: "chat" } as const;
    // `handlers` is spread last: a test's own `coop.hello` or `coop.state` takes the place of the
    // one here.
    const { emit } = serveRpc({
      contract: CoopContract,
      transport: coop,
      context: {},
      handlers: {
        "coop.hello": () => ({
          ...about,
          ...{ admitted: true, participantId, sessionId },
          fingerprint: [...channel.fingerprint],
        }),
        "coop.state": () => stateFor(participantId, sessionId),
        "chat.respond": () => ({ ok: true as const }),
        ...handlers,
      },
    });
    // Listed as soon as the channel is served, before any hello is answered. That lets a test wait
    // for a guest whose hello stays without an answer.
    guests.push({ participantId, keyId, emit, peer: createRpcClient(PeerContract, peer) });
  });
  // Both functions read the live list and count. Before anybody came `isLeft` is already true, 0
  // of 0, so wait for `guest` to stop throwing first.
  return {
    sessionId,
    invite: makeInviteUrl(place.roomId, secret, { hostName: "M", title: "T", mode: "chat" }),
    /** Everybody who came has gone again. */
    isLeft: () => left === guests.length,
    /** The last one who came. */
    guest: (): ScriptedGuest => {
      const guest = guests.at(-1);
      if (!guest) throw new Error("Nobody came.");
      return guest;
    },
  };
}

/** The guest answers with a model of their own, says the host. */
export function stateFor(me: string, sessionId: string, model: string | null = null): CoopState {
  const place = { kind: "peer", avatar: null, trusted: false, online: true, joinedAt: 1 } as const;
  // Without a `model` the participant is listed as using the host's; with a reference, as using
  // their own under that reference.
  return {
    ...{ sessionId, me, role: "editor", settings: { ...DEFAULT_COOP_SETTINGS }, invite: null },
    participants: [
      { ...place, id: me, name: "Bob", role: "editor", models: model ? "own" : "host", model },
    ],
    ...{ knocking: [], via: "relay", hostAway: false, ended: false, sharedUse: null },
  };
}

/** A conversation in which nothing goes on. */
export function snapshotOf(
  session: SessionSummary,
  messages: SessionSnapshot["messages"] = [],
): SessionSnapshot {
  // `session` and `messages` are handed on as they are, not copied; the other fields are made anew
  // on each call.
  return {
    ...{ session, messages, siblings: {}, todos: [], tasks: [], toolOutput: {}, outbox: [] },
    ...{ streamingMessageId: null, pending: null, context: null, queued: null, phase: null },
    ...{ compacting: false, seq: 0 },
  };
}
