import type { CoopTrack, ModelsChoice } from "@velmora/protocol/coop";
import type { RunEvent, SessionSummary } from "@velmora/protocol/domain";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import { appError, type CallResult } from "@velmora/protocol/rpc/jsonrpc";
import type { WorkspaceDiff } from "@velmora/protocol/workspace-view";
import { absentServices } from "../../agent/absent-services.ts";
import type { CoopParticipant, CoopPort, ModelSource } from "../../agent/ports.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import type { Area } from "../area.ts";
import { coopHandlers } from "../handlers/coop.ts";
import { coopTrackHandlers } from "../handlers/coop-tracks.ts";

export interface CoopServices {
  readonly coop: Coop;
  readonly coopHost: CoopHost;
  /** The models of the registry, and those that guests bring from their own computers. */
  readonly withPeerModels: (registry: ModelSource) => ModelSource;
  readonly coopGateway: CoopGateway;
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
  /**
   * The connectors that the guest with this key lends; none while their computer isn't connected.
   * @param storeImage keeps what a tool shows and answers its hash
   */
  lentTools(keyId: string, storeImage: StoreImage): Promise<AgentTool[]>;
  /** The guest has left, or was removed, and can't come back by themselves. */
  removed(sessionId: string, participantId: string): void;
  /** Closes the links. The guests wait until the backend is there again. */
  shutdown(): Promise<void>;
}

type StoreImage = (bytes: Uint8Array, mime: string) => Promise<string>;

/** Sessions on other computers that people of this backend joined: their mirrors. */
export interface CoopGateway {
  join(
    userId: string,
    invite: string,
    models: ModelsChoice,
  ): Promise<CallResult<AppContract, "coop.join">>;
  owns(userId: string, sessionId: string): boolean;
  list(userId: string): SessionSummary[];
  /** Passes a call on to the session's host. */
  call(
    userId: string,
    procedure: string,
    input: unknown,
    isWatchedElsewhere: boolean,
  ): Promise<unknown>;
  /** Whether a host whose session the person joined is there now. */
  connectedFor(userId: string): boolean;
  /** Brings a session's file here; false when nobody may or can send it. Null asks for anybody. */
  fetchBlob(userId: string | null, sha256: string): Promise<boolean>;
  shutdown(): void;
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
  build: (): CoopServices => ({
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
      lentTools: async () => [],
      removed: () => {},
      shutdown: async () => {},
    },
    withPeerModels: (registry) => registry,
    coopGateway: {
      join: async () => {
        throw appError("unsupported", "This Velmora can’t join sessions on other computers.");
      },
      owns: () => false,
      list: () => [],
      call: async () => {
        throw new Error("Nobody here joined a session on another computer.");
      },
      connectedFor: () => false,
      fetchBlob: async () => false,
      shutdown: () => {},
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
