import type { Database } from "../../store/database.ts";
import type { ListedMediaModel } from "../media-adapter.ts";

/**
 * The models that each provider last listed, exactly as it listed them. They outlast a server that
 * is away and the backend itself: neither lists of models nor jobs wait for a server's answer.
 */
export class MediaModelCache {
  readonly #database: Database;
  readonly #now: () => number;

  constructor(database: Database, now: () => number) {
    this.#database = database;
    this.#now = now;
  }

  of(providerIds: readonly string[]): ListedMediaModel[] {
    const sql =
      "SELECT info FROM image_model_cache WHERE provider_id IN (SELECT value FROM json_each(?))";
    return this.#database.all<StoredModel>(sql, JSON.stringify(providerIds)).map(toModel);
  }

  find(providerId: string, modelId: string): ListedMediaModel | undefined {
    const sql = "SELECT info FROM image_model_cache WHERE provider_id = ? AND model_id = ?";
    const stored = this.#database.get<StoredModel>(sql, providerId, modelId);
    return stored && toModel(stored);
  }

  /** Of two models with the same id, the first one counts. */
  replace(providerId: string, models: readonly ListedMediaModel[]): void {
    this.#database.transaction(() => {
      this.forget(providerId);
      for (const model of models) {
        this.#database.run(
          `INSERT OR IGNORE INTO image_model_cache (provider_id, model_id, info, discovered_at)
            VALUES (?, ?, ?, ?)`,
          providerId,
          model.modelId,
          JSON.stringify(model),
          this.#now(),
        );
      }
    });
  }

  forget(providerId: string): void {
    this.#database.run("DELETE FROM image_model_cache WHERE provider_id = ?", providerId);
  }
}

interface StoredModel {
  readonly info: string;
}

const toModel = ({ info }: StoredModel): ListedMediaModel => JSON.parse(info);
