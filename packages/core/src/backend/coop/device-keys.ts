import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { Services } from "../services.ts";
import { type CoopSecrets, coopSecrets } from "./coop-secrets.ts";

/** Makes the lasting keys by which computers on the relay know each other again. */
export interface StaticKeys<Key> {
  generate(): Key;
  serialize(key: Key): string;
  parse(text: string): Key;
}

/** The key of this computer, or on a server that of each account. */
export class CoopDeviceKeys<Key> {
  readonly #onServer: boolean;
  readonly #secrets: CoopSecrets;
  readonly #keys: StaticKeys<Key>;
  /** Shared by all who ask: two first calls must not make two keys. */
  readonly #loads = new Map<string, Promise<Key>>();

  constructor(services: Services, keys: StaticKeys<Key>) {
    this.#onServer = services.platform.surface === "web";
    this.#secrets = coopSecrets(services);
    this.#keys = keys;
  }

  async of(userId: string | null): Promise<Key> {
    if (!this.#onServer) return this.#loaded("coop-device-key");
    if (userId === null) throw appError("invalid_request", "Co-op needs an account here.");
    return this.#loaded(`coop-device-key-${userId}`);
  }

  #loaded(id: string): Promise<Key> {
    const known = this.#loads.get(id);
    if (known) return known;
    const load = this.#load(id);
    this.#loads.set(id, load);
    // The next call tries again.
    load.catch(() => this.#loads.delete(id));
    return load;
  }

  async #load(id: string): Promise<Key> {
    const stored = await this.#secrets.get(id);
    if (stored) return this.#keys.parse(stored);
    const key = this.#keys.generate();
    await this.#secrets.set(id, this.#keys.serialize(key));
    return key;
  }
}
