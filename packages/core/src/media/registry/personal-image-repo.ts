/*
 * Stores each person's own media servers in SQLite, one row per server. Reads share one SELECT
 * that joins in the computer's name, and pass through a single conversion from the stored columns
 * to the typed row. Writes take the same row without that name, since it belongs to the devices
 * table.
 */
import type { PersonalImageOptions, PersonalImageProviderType } from "@velmora/protocol/images";
import type { Database } from "../../store/database.ts";

/** A media server that one person runs on a computer of theirs. */
export interface PersonalImageRow {
  readonly id: string;
  readonly userId: string;
  readonly deviceId: string;
  readonly type: PersonalImageProviderType;
  readonly preset: string | null;
  readonly name: string;
  /** As seen from that computer. */
  readonly baseUrl: string;
  readonly options: PersonalImageOptions;
  readonly enabled: boolean;
  readonly createdAt: number;
  /** Null once the person removed the computer. Only read. */
  readonly deviceName: string | null;
}

/**
 * SQLite keeps the options as JSON text and the flag as 0 or 1, so a row has to go through toRow
 * before it leaves this class.
 */
interface Stored extends Omit<PersonalImageRow, "options" | "enabled"> {
  readonly options: string;
  readonly enabled: number;
}

/**
 * The left join keeps a server whose computer is gone, with a null deviceName; an inner join would
 * hide it. Device ids are matched together with their user.
 */
const SELECT = `SELECT p.id, p.user_id AS userId, p.device_id AS deviceId, p.type, p.preset, p.name,
    p.base_url AS baseUrl, p.options, p.enabled, p.created_at AS createdAt, d.name AS deviceName
  FROM personal_image_providers p
  LEFT JOIN devices d ON d.user_id = p.user_id AND d.id = p.device_id`;

export class PersonalImageRepo {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  /** The oldest first. */
  list(userId: string): PersonalImageRow[] {
    const sql = `${SELECT} WHERE p.user_id = ? ORDER BY p.created_at, p.id`;
    return this.#database.all<Stored>(sql, userId).map(toRow);
  }

  /**
   * Looks in everybody's rows, so the caller has to compare userId before showing or changing the
   * result.
   */
  get(id: string): PersonalImageRow | undefined {
    const stored = this.#database.get<Stored>(`${SELECT} WHERE p.id = ?`, id);
    return stored && toRow(stored);
  }

  /** Never takes a server from somebody else, whose id it may be by now. */
  put(row: Omit<PersonalImageRow, "deviceName">): void {
    // When the id belongs to another user, the WHERE of the update matches nothing: the row stays
    // as it was and no error is raised.
    this.#database.run(
      `INSERT INTO personal_image_providers
          (id, user_id, device_id, type, preset, name, base_url, options, enabled, created_at)
        VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10)
        ON CONFLICT (id) DO UPDATE SET device_id = ?3, type = ?4, preset = ?5, name = ?6,
          base_url = ?7, options = ?8, enabled = ?9, created_at = ?10
          WHERE user_id = ?2`,
      row.id,
      row.userId,
      row.deviceId,
      row.type,
      row.preset,
      row.name,
      row.baseUrl,
      JSON.stringify(row.options),
      row.enabled ? 1 : 0,
      row.createdAt,
    );
  }

  remove(id: string): void {
    this.#database.run("DELETE FROM personal_image_providers WHERE id = ?", id);
  }
}

function toRow({ options, enabled, ...row }: Stored): PersonalImageRow {
  return { ...row, options: JSON.parse(options), enabled: enabled === 1 };
}
