import type { CoopParticipant } from "../../agent/ports.ts";
import type { Area } from "../area.ts";

export interface CoopServices {
  readonly coop: Coop;
  readonly coopGateway: CoopGateway;
}

/** The sessions that people of this backend share. */
export interface Coop {
  isShared(sessionId: string): boolean;
  /** The account's place in the session, or in the one that started it; null once it has left. */
  participantOfUser(sessionId: string, userId: string): CoopParticipant | null;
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
}

export const coop: Area = {
  build: () => ({
    coop: { isShared: () => false, participantOfUser: () => null },
    coopGateway: {
      owns: () => false,
      call: async () => {
        throw new Error("No session on another computer was joined.");
      },
    },
  }),
};
