import type { Database } from "../../store/database.ts";

interface Model {
  readonly providerId: string;
  readonly modelId: string;
}

/** Of models for text, and of those that make pictures, clips and sounds. */
type Table = "model_cache" | "image_model_cache";

/**
 * The models that each provider last listed, exactly as it listed them. They outlast a server that
 * is away and the backend itself: neither lists of models nor jobs wait for a server's answer.
 */
export class ModelCache<Listed extends Model> {
  readonly #database: Database;
  readonly #table: Table;
  readonly #now: () => number;

  constructor(database: Database, table: Table, now: () => number) {
    this.#database = database;
    this.#table = table;
    this.#now = now;
  }

  of(providerIds: readonly string[]): Listed[] {
    const sql = `SELECT info FROM ${this.#table}
      WHERE provider_id IN (SELECT value FROM json_each(?))`;
    const stored = this.#database.all<StoredModel>(sql, JSON.stringify(providerIds));
    return stored.map(({ info }) => JSON.parse(info));
  }

  find(providerId: string, modelId: string): Listed | undefined {
    const sql = `SELECT info FROM ${this.#table} WHERE provider_id = ? AND model_id = ?`;
    const stored = this.#database.get<StoredModel>(sql, providerId, modelId);
    return stored && JSON.parse(stored.info);
  }

  /** Takes a provider's new list, and tells whether it differs from the one before. */
  replace(providerId: string, models: readonly Listed[]): boolean {
    const listed = withoutRepeats(models);
    if (fingerprint(listed) === fingerprint(this.of([providerId]))) return false;
    this.#database.transaction(() => {
      this.forget(providerId);
      for (const model of listed) this.put(model);
    });
    return true;
  }

  put(model: Listed): void {
    this.#database.run(
      `INSERT OR REPLACE INTO ${this.#table} (provider_id, model_id, info, discovered_at)
        VALUES (?, ?, ?, ?)`,
      model.providerId,
      model.modelId,
      JSON.stringify(model),
      this.#now(),
    );
  }

  forget(providerId: string): void {
    this.#database.run(`DELETE FROM ${this.#table} WHERE provider_id = ?`, providerId);
  }
}

interface StoredModel {
  readonly info: string;
}

/** Some servers list a model twice: the first one counts. */
function withoutRepeats<Listed extends Model>(models: readonly Listed[]): Listed[] {
  const byId = new Map<string, Listed>();
  for (const model of models) {
    if (!byId.has(model.modelId)) byId.set(model.modelId, model);
  }
  return [...byId.values()];
}

/** The same for two lists that differ only in their order. */
function fingerprint(models: readonly Model[]): string {
  return JSON.stringify(models.map((model) => JSON.stringify(model)).sort());
}
