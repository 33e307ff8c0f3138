import {
  CoopSettings,
  type CoopSettingsPatch,
  DEFAULT_COOP_SETTINGS,
} from "@velmora/protocol/coop";
import { isRecord, parseJson, rec } from "../../loose-values.ts";
import type { Database } from "../../store/database.ts";

/** That a session is shared, and where guests from other computers meet it. */
export interface CoopRoom {
  readonly sessionId: string;
  /** Null while only accounts of this server take part. */
  readonly relayUrl: string | null;
  readonly roomId: string | null;
  /** Where the secret store keeps what closes the room at the relay. */
  readonly hostTokenSecret: string | null;
  readonly inviteSecret: string | null;
  readonly inviteExpiresAt: number | null;
}

/** For settings that can't be read: the host may have wanted less than the defaults allow. */
const CLOSED_SETTINGS: CoopSettings = {
  ...DEFAULT_COOP_SETTINGS,
  shareModels: false,
  guestsKeepCopy: false,
  allowGuestModels: false,
  guestActions: "ask",
};

export type RelayRoom = Omit<CoopRoom, "sessionId">;

const SELECT = `SELECT session_id AS sessionId, relay_url AS relayUrl, room_id AS roomId,
    host_token_secret AS hostTokenSecret, invite_secret AS inviteSecret,
    invite_expires_at AS inviteExpiresAt
  FROM coop_rooms`;

/** Which sessions are shared, and how their hosts want it. */
export class CoopRooms {
  readonly #database: Database;
  readonly #now: () => number;

  constructor(database: Database, now: () => number = Date.now) {
    this.#database = database;
    this.#now = now;
  }

  /** Null unless this very session is shared now. */
  get(sessionId: string): CoopRoom | null {
    const sql = `${SELECT} WHERE session_id = ? AND ended_at IS NULL`;
    return this.#database.get<CoopRoom>(sql, sessionId) ?? null;
  }

  /** The shared sessions that guests from other computers can reach. */
  atRelay(): string[] {
    const rows = this.#database.all<{ id: string }>(
      `SELECT session_id AS id FROM coop_rooms
        WHERE ended_at IS NULL AND relay_url IS NOT NULL ORDER BY created_at`,
    );
    return rows.map(({ id }) => id);
  }

  /** A session that was shared before keeps the settings that it had. */
  open(sessionId: string): void {
    this.#database.run(
      `INSERT INTO coop_rooms (session_id, settings, created_at) VALUES (?, ?, ?)
        ON CONFLICT (session_id) DO UPDATE SET
          relay_url = NULL, room_id = NULL, host_token_secret = NULL,
          created_at = excluded.created_at, ended_at = NULL
        WHERE ended_at IS NOT NULL`,
      sessionId,
      JSON.stringify(DEFAULT_COOP_SETTINGS),
      this.#now(),
    );
  }

  setRelay(sessionId: string, change: Partial<RelayRoom>): void {
    const room = this.get(sessionId);
    if (!room) return;
    const next = { ...room, ...change };
    this.#database.run(
      `UPDATE coop_rooms SET relay_url = ?, room_id = ?, host_token_secret = ?, invite_secret = ?,
          invite_expires_at = ?
        WHERE session_id = ?`,
      next.relayUrl,
      next.roomId,
      next.hostTokenSecret,
      next.inviteSecret,
      next.inviteExpiresAt,
      sessionId,
    );
  }

  end(sessionId: string): void {
    this.#database.run(
      `UPDATE coop_rooms SET ended_at = ?, invite_secret = NULL, invite_expires_at = NULL
        WHERE session_id = ? AND ended_at IS NULL`,
      this.#now(),
      sessionId,
    );
  }

  settings(sessionId: string): CoopSettings {
    const row = this.#database.get<{ settings: string }>(
      "SELECT settings FROM coop_rooms WHERE session_id = ? AND ended_at IS NULL",
      sessionId,
    );
    const stored = parseJson(row?.settings ?? "{}");
    const settings = CoopSettings.safeParse({ ...DEFAULT_COOP_SETTINGS, ...rec(stored) });
    return settings.success && isRecord(stored) ? settings.data : CLOSED_SETTINGS;
  }

  changeSettings(sessionId: string, patch: CoopSettingsPatch): CoopSettings {
    const settings = CoopSettings.parse({ ...this.settings(sessionId), ...patch });
    this.#database.run(
      "UPDATE coop_rooms SET settings = ? WHERE session_id = ? AND ended_at IS NULL",
      JSON.stringify(settings),
      sessionId,
    );
    return settings;
  }
}
