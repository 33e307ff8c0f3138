import type { ProviderStatus } from "@velmora/protocol/models";
import type { Clock } from "../../clock.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
import { withoutTrailingSlashes } from "../http/api-url.ts";
import type { PersonalServerRepo, PersonalServerRow } from "./personal-server-repo.ts";

interface PersonalServersDeps<Type extends string, Options extends object> {
  readonly repo: PersonalServerRepo<Type, Options>;
  /** Whether that computer of the person is connected now and lends the server's address. */
  readonly lends: (userId: string, deviceId: string, serverId: string) => boolean;
  readonly secrets: Pick<SecretStore, "forUser" | "has" | "set" | "delete">;
  readonly adapters: Forgetful;
  readonly health: Forgetful;
  readonly cache: Forgetful;
  /** What the last check found. */
  readonly status: (row: PersonalServerRow<Type, Options>) => ProviderStatus | undefined;
  /** Looks how the server is and reads its models. */
  readonly check: (row: PersonalServerRow<Type, Options>) => Promise<unknown>;
  /** Whether another kind of provider has the id. */
  readonly isTaken: (id: string) => boolean;
  /** Something about the person's servers changed, or whether they can be reached. */
  readonly changed: (userId: string) => void;
  readonly clock: Clock;
  readonly refusals: { readonly gone: string; readonly noDevice: string };
}

interface Forgetful {
  forget(serverId: string): void;
}

interface Draft<Type> {
  readonly id: string;
  readonly type: Type;
  readonly name: string;
  readonly baseUrl: string;
  readonly enabled?: boolean | undefined;
}

/**
 * The servers, all for text or all for media, that people run on their own computers. Each is its
 * owner's alone: for anybody else, admins included, there is none.
 */
export class PersonalServers<Type extends string, Options extends object> {
  readonly #deps: PersonalServersDeps<Type, Options>;
  /** Those whose computer lent them when it was last looked at. */
  readonly #reachable = new Set<string>();

  constructor(deps: PersonalServersDeps<Type, Options>) {
    this.#deps = deps;
  }

  /** As their owner sees them, the oldest first. */
  list(userId: string) {
    return this.#deps.repo.list(userId).map((row) => this.#listed(row));
  }

  own(id: string, userId: string | null): PersonalServerRow<Type, Options> | undefined {
    const row = this.#deps.repo.get(id);
    return userId !== null && row?.userId === userId ? row : undefined;
  }

  enabled(userId: string): PersonalServerRow<Type, Options>[] {
    return this.#deps.repo.list(userId).filter(({ enabled }) => enabled);
  }

  isOnline({ userId, deviceId, id }: PersonalServerRow<Type, Options>): boolean {
    return this.#deps.lends(userId, deviceId, id);
  }

  /** Why the owner can't use the server now. */
  obstacle(row: PersonalServerRow<Type, Options>): string | undefined {
    if (!row.enabled) return `${row.name} is turned off.`;
    if (this.isOnline(row)) return undefined;
    return `${row.name} runs on ${deviceLabel(row)}, which isn't connected.`;
  }

  key(row: PersonalServerRow<Type, Options>): Promise<string | undefined> {
    return this.#deps.secrets.forUser(row.userId, keyIdOf(row));
  }

  /**
   * What saving the draft would store.
   * @param deviceId where a new server runs; one that is known stays on its computer
   */
  rowOf(
    userId: string,
    deviceId: string | null,
    draft: Draft<Type>,
    options: Options,
  ): PersonalServerRow<Type, Options> {
    const { id, type, name, baseUrl } = draft;
    const { repo, isTaken, clock, refusals } = this.#deps;
    const existing = repo.get(id);
    if ((existing && existing.userId !== userId) || isTaken(id)) {
      throw new Error("That provider id is taken: add it again.");
    }
    const device = existing?.deviceId ?? deviceId;
    if (!device) throw new Error(refusals.noDevice);
    return {
      id,
      userId,
      deviceId: device,
      type,
      name,
      baseUrl: withoutTrailingSlashes(baseUrl),
      options,
      enabled: draft.enabled ?? existing?.enabled ?? true,
      createdAt: existing?.createdAt ?? clock.now(),
      deviceName: existing?.deviceName ?? null,
      devicePlatform: existing?.devicePlatform ?? null,
    };
  }

  /** @param apiKey a new key; without one the server keeps the one that it has */
  async save(row: PersonalServerRow<Type, Options>, apiKey: string | undefined) {
    const { adapters, refusals, repo, secrets } = this.#deps;
    if (apiKey) {
      const label = `${row.name} API key`;
      await secrets.set({ id: keyIdOf(row), label, kind: "api_key", value: apiKey });
    }
    repo.put(row);
    adapters.forget(row.id);
    const saved = (await this.refresh(row.userId, row.id)).find(({ id }) => id === row.id);
    if (!saved) throw new Error(refusals.gone);
    return saved;
  }

  remove(userId: string, id: string): void {
    const { adapters, cache, changed, health, refusals, repo, secrets } = this.#deps;
    const row = this.own(id, userId);
    if (!row) throw new Error(refusals.gone);
    repo.remove(id);
    for (const known of [adapters, health, cache]) known.forget(id);
    secrets.delete(keyIdOf(row));
    this.#reachable.delete(id);
    changed(userId);
  }

  /** Checks the person's servers, or one of them. Those whose computer is away stay as they were. */
  async refresh(userId: string, id?: string) {
    const rows = this.#usable(userId).filter((row) => id === undefined || row.id === id);
    for (const row of rows) this.#reachable.add(row.id);
    await Promise.all(rows.map(this.#deps.check));
    this.#deps.changed(userId);
    return this.list(userId);
  }

  /** A computer of the person came, went or lends something else. */
  async devicesChanged(userId: string): Promise<void> {
    const { repo, check, changed } = this.#deps;
    const all = repo.list(userId);
    if (all.length === 0) return;
    const usable = this.#usable(userId);
    // Its models may have changed while it was away. Marked before anything is awaited, so that
    // only one of two changes in a row checks it.
    const back = usable.filter((row) => !this.#reachable.has(row.id));
    for (const row of all) this.#reachable.delete(row.id);
    for (const row of usable) this.#reachable.add(row.id);
    await Promise.all(back.map(check));
    changed(userId);
  }

  #usable(userId: string): PersonalServerRow<Type, Options>[] {
    return this.enabled(userId).filter((row) => this.isOnline(row));
  }

  #listed(row: PersonalServerRow<Type, Options>) {
    const { id, type, preset, name, baseUrl, enabled, deviceId, createdAt } = row;
    const status = this.#deps.status(row);
    return {
      ...row.options,
      id,
      type,
      ...(preset && { preset }),
      name,
      baseUrl,
      enabled,
      deviceId,
      deviceName: row.deviceName ?? "A removed computer",
      online: this.isOnline(row),
      hasKey: this.#deps.secrets.has(keyIdOf(row)),
      ...(status && { status }),
      createdAt,
    };
  }
}

/** The server in the form of those that the settings hold. */
export function configOf<Type extends string, Options extends object>(
  row: PersonalServerRow<Type, Options>,
) {
  const { id, type, preset, name, baseUrl, enabled, options } = row;
  return { id, type, ...(preset && { preset }), name, baseUrl, enabled, headers: {}, ...options };
}

export function deviceLabel({ deviceName }: { readonly deviceName: string | null }): string {
  return deviceName ?? "a removed computer";
}

function keyIdOf({ userId, id }: { readonly userId: string; readonly id: string }): string {
  return `provider-user-${userId}-${id}`;
}
