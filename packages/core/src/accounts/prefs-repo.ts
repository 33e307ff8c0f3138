import { UserPrefs } from "@velmora/protocol/prefs";
import { Refusal } from "@velmora/protocol/refusal";
import type { SettingsPath } from "@velmora/protocol/settings";
import { deleteAt, getAt, isPlainObject, setAt } from "../json-path.ts";
import type { Database } from "../store/database.ts";

/** Why a preference wasn't changed; the message names the paths that are wrong. */
export class PrefsValidationError extends Refusal {
  override readonly name = "PrefsValidationError";

  constructor(message: string) {
    super("invalid_setting", message);
  }
}

/**
 * Each person's preferences. Only what the person chose is stored: a default that a later version
 * changes reaches everybody who never chose otherwise.
 */
export class PrefsRepo {
  readonly #database: Database;
  readonly #now: () => number;

  constructor(database: Database, now: () => number = Date.now) {
    this.#database = database;
    this.#now = now;
  }

  get(userId: string): UserPrefs {
    return UserPrefs.parse(this.#stored(userId));
  }

  set(userId: string, path: SettingsPath, value: unknown): UserPrefs {
    const changed = checked(setAt(this.#stored(userId), path, value));
    // A key that the schema doesn't know would be lost without a word.
    if (JSON.stringify(getAt(changed.document, path)) !== JSON.stringify(value)) {
      throw new PrefsValidationError(`${path.join(".")}: not a preference`);
    }
    return this.#write(userId, changed);
  }

  reset(userId: string, path: SettingsPath): UserPrefs {
    return this.#write(userId, checked(deleteAt(this.#stored(userId), path)));
  }

  #stored(userId: string): unknown {
    const sql = "SELECT prefs FROM user_prefs WHERE user_id = ?";
    const row = this.#database.get<{ prefs: string }>(sql, userId);
    return row ? JSON.parse(row.prefs) : {};
  }

  #write(userId: string, { document, prefs }: Checked): UserPrefs {
    this.#database.run(
      `INSERT INTO user_prefs (user_id, prefs, updated_at) VALUES (?1, ?2, ?3)
        ON CONFLICT (user_id) DO UPDATE SET prefs = ?2, updated_at = ?3`,
      userId,
      JSON.stringify(document),
      this.#now(),
    );
    return prefs;
  }
}

interface Checked {
  /** What is stored: without defaults, and without keys that the schema doesn't know. */
  readonly document: unknown;
  readonly prefs: UserPrefs;
}

function checked(document: unknown): Checked {
  const result = UserPrefs.safeParse(document);
  if (result.success) return { document: known(document, result.data), prefs: result.data };
  const issues = result.error.issues.map(({ path, message }) => `${path.join(".")}: ${message}`);
  throw new PrefsValidationError(issues.join("; "));
}

function known(document: unknown, parsed: unknown): unknown {
  if (!isPlainObject(document) || !isPlainObject(parsed)) return document;
  const entries = Object.entries(document).filter(([key]) => Object.hasOwn(parsed, key));
  return Object.fromEntries(entries.map(([key, value]) => [key, known(value, parsed[key])]));
}
