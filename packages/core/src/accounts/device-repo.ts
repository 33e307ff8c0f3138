import type { DeviceSummary } from "@velmora/protocol/accounts";
import type { Database } from "../store/database.ts";
import { type Fields, RecordTable } from "../store/record-table.ts";

export interface DeviceRow {
  /** Chosen by the device. Several accounts may have a device of the same id. */
  readonly id: string;
  readonly userId: string;
  readonly name: string;
  readonly platform: string;
  readonly createdAt: number;
  readonly lastSeenAt: number;
  /** The browser extension's own sign-in, which ends when the device is removed. */
  readonly signInId: string | null;
}

const fields: Fields<DeviceRow> = {
  id: "value",
  userId: "value",
  name: "value",
  platform: "value",
  createdAt: "value",
  lastSeenAt: "value",
  signInId: "value",
};

/** The machines that people signed in from. */
export class DeviceRepo {
  readonly #database: Database;
  readonly #devices: RecordTable<DeviceRow>;
  readonly #now: () => number;

  constructor(database: Database, now: () => number = Date.now) {
    this.#database = database;
    this.#devices = new RecordTable(database, "devices", fields);
    this.#now = now;
  }

  /** Without a sign-in, a known device keeps the one that it has. */
  register(
    userId: string,
    { id, name, platform }: Pick<DeviceRow, "id" | "name" | "platform">,
    signInId: string | null = null,
  ): DeviceRow {
    this.#database.run(
      `INSERT INTO devices (user_id, id, name, platform, created_at, last_seen_at, sign_in_id)
        VALUES (?1, ?2, ?3, ?4, ?5, ?5, ?6)
        ON CONFLICT (user_id, id) DO UPDATE SET
          name = ?3, platform = ?4, last_seen_at = ?5, sign_in_id = coalesce(?6, sign_in_id)`,
      userId,
      id,
      name,
      platform,
      this.#now(),
      signInId,
    );
    const row = this.#find(userId, id);
    if (!row) throw new Error("The device wasn't stored.");
    return row;
  }

  /** The latest seen first. */
  list(
    userId: string,
    currentId: string | null,
    isOnline: (id: string) => boolean,
  ): DeviceSummary[] {
    return this.#devices
      .all("WHERE user_id = ? ORDER BY last_seen_at DESC", userId)
      .map((row) => toDeviceSummary(row, currentId, isOnline(row.id)));
  }

  /** Answers the device's own sign-in, for the caller to end. */
  remove(userId: string, id: string): { signInId: string | null } {
    const signInId = this.#find(userId, id)?.signInId ?? null;
    this.#database.run("DELETE FROM devices WHERE user_id = ? AND id = ?", userId, id);
    return { signInId };
  }

  #find(userId: string, id: string): DeviceRow | undefined {
    return this.#devices.all("WHERE user_id = ? AND id = ?", userId, id)[0];
  }
}

export function toDeviceSummary(
  { id, name, platform, createdAt, lastSeenAt }: DeviceRow,
  currentId: string | null,
  online: boolean,
): DeviceSummary {
  return { id, name, platform, createdAt, lastSeenAt, current: id === currentId, online };
}
