/*
 * Keeps people's own model servers in a SQLite table, one row per provider id. Reads share one
 * `SELECT`, which joins the computer's name and platform, and pass through `toRow`; `put` does the
 * reverse conversion for the columns that belong to the provider itself.
 */
import type { PersonalProviderType } from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";
import type { Database } from "../../store/database.ts";

/** A model server that one person runs on a computer of theirs. */
export interface PersonalProviderRow {
  readonly id: string;
  readonly userId: string;
  readonly deviceId: string;
  readonly type: PersonalProviderType;
  readonly name: string;
  /** As seen from that computer. */
  readonly baseUrl: string;
  readonly options: Pick<ProviderConfig, "parallelRequests" | "modelsAtOnce" | "vramGiB">;
  readonly enabled: boolean;
  readonly createdAt: number;
  /** Null, as the platform, once the person removed the computer. Only read. */
  readonly deviceName: string | null;
  readonly devicePlatform: string | null;
}

/**
 * The row as SQLite returns it: options as JSON text and `enabled` as 0 or 1.
 */
interface Stored extends Omit<PersonalProviderRow, "options" | "enabled"> {
  readonly options: string;
  readonly enabled: number;
}

/**
 * The left join keeps a provider whose computer was removed, with null for name and platform. It
 * matches the user as well as the device id, so a device of somebody else is never joined.
 */
const SELECT = `SELECT p.id, p.user_id AS userId, p.device_id AS deviceId, p.type, p.name,
    p.base_url AS baseUrl, p.options, p.enabled, p.created_at AS createdAt,
    d.name AS deviceName, d.platform AS devicePlatform
  FROM personal_providers p LEFT JOIN devices d ON d.user_id = p.user_id AND d.id = p.device_id`;

export class PersonalProviderRepo {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  /** The oldest first. */
  list(userId: string): PersonalProviderRow[] {
    // The id settles the order of providers created in the same instant.
    const sql = `${SELECT} WHERE p.user_id = ? ORDER BY p.created_at, p.id`;
    return this.#database.all<Stored>(sql, userId).map(toRow);
  }

  get(id: string): PersonalProviderRow | undefined {
    // This looks up any owner's provider, so callers must compare `userId` themselves.
    const stored = this.#database.get<Stored>(`${SELECT} WHERE p.id = ?`, id);
    return stored && toRow(stored);
  }

  /** Never takes a provider from somebody else, whose id it may be by now. */
  put(row: Omit<PersonalProviderRow, "deviceName" | "devicePlatform">): void {
    // When the id belongs to another user, the `WHERE` turns the update into nothing, without an
    // error. An update also overwrites `created_at`, so an edit must pass the old time to keep its
    // place in `list`.
    this.#database.run(
      `INSERT INTO personal_providers
          (id, user_id, device_id, type, name, base_url, options, enabled, created_at)
        VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9)
        ON CONFLICT (id) DO UPDATE SET device_id = ?3, type = ?4, name = ?5, base_url = ?6,
          options = ?7, enabled = ?8, created_at = ?9
          WHERE user_id = ?2`,
      row.id,
      row.userId,
      row.deviceId,
      row.type,
      row.name,
      row.baseUrl,
      JSON.stringify(row.options),
      row.enabled ? 1 : 0,
      row.createdAt,
    );
  }

  remove(id: string): void {
    this.#database.run("DELETE FROM personal_providers WHERE id = ?", id);
  }
}

function toRow({ options, enabled, ...row }: Stored): PersonalProviderRow {
  return { ...row, options: JSON.parse(options), enabled: enabled === 1 };
}
