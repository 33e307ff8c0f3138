/*
 * Keeps personal servers in one of two tables, which differ here only by name. Reads share one
 * SELECT, which adds the computer's name and platform, and pass through `toRow`; `put` does the
 * reverse mapping, with options as JSON text and `enabled` as 1 or 0. A column added to one
 * direction needs its counterpart in the other.
 */
import type { Database } from "../../store/database.ts";

/** A server that one person runs on a computer of theirs, for text or for media. */
export interface PersonalServerRow<Type extends string, Options extends object> {
  readonly id: string;
  readonly userId: string;
  readonly deviceId: string;
  readonly type: Type;
  /** What a media server was added as. Those for text have none. */
  readonly preset?: string | null;
  readonly name: string;
  /** As seen from that computer. */
  readonly baseUrl: string;
  readonly options: Options;
  readonly enabled: boolean;
  readonly createdAt: number;
  /** Null, as the platform, once the person removed the computer. Only read. */
  readonly deviceName: string | null;
  readonly devicePlatform: string | null;
}

type Table = "personal_providers" | "personal_image_providers";

export class PersonalServerRepo<Type extends string, Options extends object> {
  readonly #database: Database;
  readonly #table: Table;
  readonly #select: string;

  constructor(database: Database, table: Table) {
    this.#database = database;
    this.#table = table;
    // The left join keeps a server whose computer is gone, with null for both device fields.
    this.#select = `SELECT p.*, d.name AS deviceName, d.platform AS devicePlatform
      FROM ${table} p LEFT JOIN devices d ON d.user_id = p.user_id AND d.id = p.device_id`;
  }

  /** The oldest first. */
  list(userId: string): PersonalServerRow<Type, Options>[] {
    // The id settles the order of servers created in the same millisecond.
    const sql = `${this.#select} WHERE p.user_id = ? ORDER BY p.created_at, p.id`;
    return this.#database.all<Stored<Type>>(sql, userId).map((stored) => toRow(stored));
  }

  /**
   * Finds a server whoever owns it, so callers compare `userId` themselves, as
   * `PersonalServers.own` does.
   */
  get(id: string): PersonalServerRow<Type, Options> | undefined {
    const stored = this.#database.get<Stored<Type>>(`${this.#select} WHERE p.id = ?`, id);
    return stored && toRow(stored);
  }

  /** Never takes a server from somebody else, whose id it may be by now. */
  put(row: Omit<PersonalServerRow<Type, Options>, "deviceName" | "devicePlatform">): void {
    // The keys are column names. An undefined `preset` is left out, so an update keeps the stored
    // one, while null overwrites it.
    const values = {
      id: row.id,
      user_id: row.userId,
      device_id: row.deviceId,
      type: row.type,
      ...(row.preset !== undefined && { preset: row.preset }),
      name: row.name,
      base_url: row.baseUrl,
      options: JSON.stringify(row.options),
      enabled: row.enabled ? 1 : 0,
      created_at: row.createdAt,
    };
    const columns = Object.keys(values);
    // If the id belongs to somebody else, the WHERE makes this do nothing, without an error;
    // `PersonalServers.save` notices because the owner's list lacks the row. `created_at` is
    // overwritten too, so an edit has to pass the old value, as `rowOf` does.
    this.#database.run(
      `INSERT INTO ${this.#table} (${columns.join(", ")})
        VALUES (${columns.map(() => "?").join(", ")})
        ON CONFLICT (id) DO UPDATE
          SET ${columns.map((column) => `${column} = excluded.${column}`).join(", ")}
          WHERE user_id = excluded.user_id`,
      ...Object.values(values),
    );
  }

  remove(id: string): void {
    this.#database.run(`DELETE FROM ${this.#table} WHERE id = ?`, id);
  }
}

interface Stored<Type> {
  readonly id: string;
  readonly user_id: string;
  readonly device_id: string;
  readonly type: Type;
  readonly preset?: string | null;
  readonly name: string;
  readonly base_url: string;
  readonly options: string;
  readonly enabled: number;
  readonly created_at: number;
  readonly deviceName: string | null;
  readonly devicePlatform: string | null;
}

function toRow<Type extends string, Options extends object>(
  stored: Stored<Type>,
): PersonalServerRow<Type, Options> {
  // Whatever isn't picked out here reaches the row under its column name, as `deviceName` does
  // through its alias.
  const { user_id, device_id, base_url, options, enabled, created_at, ...rest } = stored;
  return {
    ...rest,
    userId: user_id,
    deviceId: device_id,
    baseUrl: base_url,
    options: JSON.parse(options),
    enabled: enabled === 1,
    createdAt: created_at,
  };
}
