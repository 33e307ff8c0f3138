import type { CoopTrack } from "@velmora/protocol/coop";
import type { RunEvent } from "@velmora/protocol/domain";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { PeerContract } from "@velmora/protocol/rpc/peer-contract";
import type { RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import type { WorkspaceDiff } from "@velmora/protocol/workspace-view";
import { absentServices } from "../../agent/absent-services.ts";
import type { CoopParticipant, CoopPort } from "../../agent/ports.ts";
import type { CoopTransport } from "../../relay/coop-transport.ts";
import type { Area } from "../area.ts";
import { coopTransport } from "../coop/relay.ts";
import { coopHandlers } from "../handlers/coop.ts";
import { coopTrackHandlers } from "../handlers/coop-tracks.ts";

export interface CoopServices {
  /** The way to the relay, with the lasting keys of this computer or of each account. */
  readonly coopTransport: CoopTransport;
  readonly coop: Coop;
  readonly coopHost: CoopHost;
  readonly coopTracks: CoopTracks;
}

/** The sessions that people of this backend share. */
export interface Coop extends CoopPort {
  /** The account's place in the session, or in the one that started it; null once it has left. */
  participantOfUser(sessionId: string, userId: string): CoopParticipant | null;
  /** The accounts that are guests in the session now, in the order in which they joined. */
  guestAccounts(sessionId: string): readonly string[];
  /** The sessions in which the account is a guest now. */
  joinedBy(userId: string): readonly string[];
  /** How a guest keeps the session in their own sidebar. */
  ownView(sessionId: string, userId: string): OwnView | null;
  changeOwnView(sessionId: string, userId: string, change: Partial<OwnView>): void;
  /** Tells the people in the session, if it is shared, who of them has it open. */
  sendPresence(sessionId: string): void;
  /** Guests from other computers who ask to be let in. */
  knocking(sessionId: string): readonly { readonly id: string; readonly name: string }[];
}

export interface OwnView {
  /** Null: the session's own. */
  readonly title: string | null;
  readonly pinnedAt: number | null;
  readonly groupId: string | null;
  readonly archivedAt: number | null;
  readonly finishedUnseenAt: number | null;
}

/** Links the sessions that are shared here with the guests who joined from other computers. */
export interface CoopHost {
  /** Whether guests can join from other computers at all. */
  hasRelay(): boolean;
  forward(sessionId: string, seq: number, event: RunEvent): void;
  /** Calls the computer of the guest with this key; null while they aren't here. */
  peerOf(keyId: string): RpcClientInterface<typeof PeerContract> | null;
  /** The name that the guest gave; null while they aren't here. */
  peerName(keyId: string): string | null;
  /** The guest has left, or was removed, and can't come back by themselves. */
  removed(sessionId: string, participantId: string): void;
  /** Closes the links. The guests wait until the backend is there again. */
  shutdown(): Promise<void>;
}

/** What agents work on beside a shared session, each on a branch of its own. */
export interface CoopTracks {
  start(sessionId: string, task: string, by: CoopParticipant): Promise<CoopTrack>;
  list(sessionId: string): Promise<CoopTrack[]>;
  diff(sessionId: string, trackId: string): Promise<WorkspaceDiff>;
  merge(sessionId: string, trackId: string): Promise<CoopTrack>;
  close(sessionId: string, trackId: string): Promise<void>;
}

const noTrack = async (): Promise<never> => {
  throw appError("not_found", "That track isn’t here.");
};

export const coop: Area = {
  handlers: [coopHandlers, coopTrackHandlers],
  build: (services): CoopServices => ({
    coopTransport: coopTransport(services),
    coop: {
      ...absentServices.coop,
      participantOfUser: () => null,
      guestAccounts: () => [],
      joinedBy: () => [],
      ownView: () => null,
      changeOwnView: () => {},
      sendPresence: () => {},
      knocking: () => [],
    },
    coopHost: {
      hasRelay: () => false,
      forward: () => {},
      peerOf: () => null,
      peerName: () => null,
      removed: () => {},
      shutdown: async () => {},
    },
    coopTracks: {
      start: async () => {
        throw appError("unsupported", "Parallel tracks are for Code sessions with a folder.");
      },
      list: async () => [],
      diff: noTrack,
      merge: noTrack,
      close: noTrack,
    },
  }),
};
