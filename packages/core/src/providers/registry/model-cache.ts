import type { Database } from "../../store/database.ts";
import type { ListedModel } from "../model-adapter.ts";

/**
 * The models that each provider last listed, exactly as it listed them. They outlast a server that
 * is away and the backend itself, so no list of models has to wait for a server.
 */
export class ModelCache {
  readonly #database: Database;
  readonly #now: () => number;

  constructor(database: Database, now: () => number) {
    this.#database = database;
    this.#now = now;
  }

  of(providerIds: readonly string[]): ListedModel[] {
    const sql =
      "SELECT info FROM model_cache WHERE provider_id IN (SELECT value FROM json_each(?))";
    return this.#database.all<StoredModel>(sql, JSON.stringify(providerIds)).map(toModel);
  }

  find(providerId: string, modelId: string): ListedModel | undefined {
    const sql = "SELECT info FROM model_cache WHERE provider_id = ? AND model_id = ?";
    const stored = this.#database.get<StoredModel>(sql, providerId, modelId);
    return stored && toModel(stored);
  }

  /** Takes a provider's new list, and tells whether it differs from the one before. */
  replace(providerId: string, models: readonly ListedModel[]): boolean {
    // Some servers list a model twice.
    const listed = [...new Map(models.map((model) => [model.modelId, model])).values()];
    if (fingerprint(listed) === fingerprint(this.of([providerId]))) return false;
    this.#database.transaction(() => {
      this.forget(providerId);
      for (const model of listed) this.put(model);
    });
    return true;
  }

  put(model: ListedModel): void {
    this.#database.run(
      `INSERT OR REPLACE INTO model_cache (provider_id, model_id, info, discovered_at)
        VALUES (?, ?, ?, ?)`,
      model.providerId,
      model.modelId,
      JSON.stringify(model),
      this.#now(),
    );
  }

  forget(providerId: string): void {
    this.#database.run("DELETE FROM model_cache WHERE provider_id = ?", providerId);
  }
}

interface StoredModel {
  readonly info: string;
}

const toModel = ({ info }: StoredModel): ListedModel => JSON.parse(info);

/** The same for two lists that differ only in their order. */
function fingerprint(models: readonly ListedModel[]): string {
  return JSON.stringify(models.map((model) => JSON.stringify(model)).sort());
}
