import { absentServices } from "../../agent/absent-services.ts";
import type { CoopParticipant, CoopPort } from "../../agent/ports.ts";
import type { Area } from "../area.ts";

export interface CoopServices {
  readonly coop: Coop;
  readonly coopGateway: CoopGateway;
}

/** The sessions that people of this backend share. */
export interface Coop extends CoopPort {
  /** The account's place in the session, or in the one that started it; null once it has left. */
  participantOfUser(sessionId: string, userId: string): CoopParticipant | null;
  /** The accounts that are guests in the session now, in the order in which they joined. */
  guestAccounts(sessionId: string): readonly string[];
  /** How a guest keeps the session in their own sidebar. */
  ownView(sessionId: string, userId: string): OwnView | null;
  changeOwnView(sessionId: string, userId: string, change: Partial<OwnView>): void;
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

export const coop: Area = {
  build: (): CoopServices => ({
    coop: {
      ...absentServices.coop,
      participantOfUser: () => null,
      guestAccounts: () => [],
      ownView: () => null,
      changeOwnView: () => {},
      knocking: () => [],
    },
    coopGateway: {
      owns: () => false,
      call: async () => {
        throw new Error("Nobody here joined a session on another computer.");
      },
      connectedFor: () => false,
      fetchBlob: async () => false,
    },
  }),
};
