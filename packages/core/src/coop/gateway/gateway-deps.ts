import type { RunEvent, SessionSnapshot, SessionSummary } from "@velmora/protocol/domain";
import type { Clock } from "../../clock.ts";
import type { CoopTransport } from "../../relay/coop-transport.ts";
import type { Database } from "../../store/database.ts";
import type { LendingDeps } from "../peer-lane/peer-handlers.ts";

/** What joined sessions take from the rest of the backend. */
export interface CoopGatewayDeps extends LendingDeps {
  readonly database: Database;
  /** Null while sessions on other computers are switched off. */
  readonly relayUrl: () => string | null;
  readonly transport: Pick<CoopTransport, "join">;
  readonly secrets: RoomSecrets;
  /** How the person is shown to hosts; the picture is a data URL. */
  readonly profile: (
    userId: string,
  ) => Promise<{ readonly name: string; readonly avatar: string | null }>;
  readonly version: string;
  readonly windows: PersonsWindows;
  readonly blobs: BlobPlace;
  /** On a server, whose accounts each read what is theirs; null on a person's own computer. */
  readonly rights: BlobRights | null;
  readonly ownsGroup: (userId: string, groupId: string) => Promise<boolean>;
  /** Keeps the conversation as the person's own and answers its session's id. */
  readonly saveCopy: (userId: string, snapshot: SessionSnapshot, title: string) => Promise<string>;
  /** Logs a failure that nobody waits for. */
  readonly log: (message: string, error: unknown) => void;
  readonly now?: () => number;
  readonly clock?: Pick<Clock, "sleep">;
}

export interface RoomSecrets {
  get(id: string): Promise<string | undefined>;
  set(id: string, value: string): Promise<void>;
  delete(id: string): void;
}

export interface PersonsWindows {
  sessionChanged(userId: string, summary: SessionSummary): void;
  sessionRemoved(userId: string, id: string): void;
  /** To those of the person's windows that follow the session. */
  runEvent(userId: string, sessionId: string, seq: number, event: RunEvent): void;
}

export interface BlobPlace {
  has(sha256: string): boolean;
  /** Answers the hash of what it stored. */
  put(bytes: Uint8Array, mime: string): Promise<string>;
}

export interface BlobRights {
  canRead(userId: string, sha256: string): Promise<boolean>;
  grant(userId: string, sha256: string): void;
}
