import type { CoopTrack } from "@velmora/protocol/coop";
import type { SessionSummary } from "@velmora/protocol/domain";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { absentServices } from "../../agent/absent-services.ts";
import type { CoopParticipant, CoopPort } from "../../agent/ports.ts";
import type { Area } from "../area.ts";
import { coopTrackHandlers } from "../handlers/coop-tracks.ts";

export interface CoopServices {
  readonly coop: Coop;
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

/** Sessions on other computers that people of this backend joined: their mirrors. */
export interface CoopGateway {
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
}

/** What agents work on beside a shared session, each on a branch of its own. */
export interface CoopTracks {
  start(sessionId: string, task: string, by: CoopParticipant): Promise<CoopTrack>;
  list(sessionId: string): Promise<CoopTrack[]>;
  diff(sessionId: string, trackId: string): Promise<TrackDiff>;
  merge(sessionId: string, trackId: string): Promise<CoopTrack>;
  close(sessionId: string, trackId: string): Promise<void>;
}

export interface TrackDiff {
  readonly diff: string;
  readonly truncated: boolean;
  readonly base: string | null;
}

const noTrack = async (): Promise<never> => {
  throw appError("not_found", "That track isn’t here.");
};

export const coop: Area = {
  handlers: [coopTrackHandlers],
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
    coopGateway: {
      owns: () => false,
      list: () => [],
      call: async () => {
        throw new Error("Nobody here joined a session on another computer.");
      },
      connectedFor: () => false,
      fetchBlob: async () => false,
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
