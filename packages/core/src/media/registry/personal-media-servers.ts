import type {
  ImageModelInfo,
  ImageProviderConfig,
  PersonalImageProvider,
  PersonalImageProviderDraft,
} from "@velmora/protocol/images";
import type { ProviderStatus } from "@velmora/protocol/models";
import type { Clock } from "../../clock.ts";
import { withoutTrailingSlashes } from "../../providers/http/api-url.ts";
import type { HttpFetch } from "../../providers/http/follow-redirects.ts";
import { byName } from "../../providers/registry/by-place.ts";
import { checkDraft } from "../../providers/registry/check-draft.ts";
import type { ModelCache } from "../../providers/registry/model-cache.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
import type { ListedMediaModel } from "../media-adapter.ts";
import type { OpenSocket } from "../media-socket.ts";
import { ImageModelUnavailable, noSuchModel, notListed } from "./image-model-unavailable.ts";
import type { MediaAdapterCache, ReachableMedia } from "./media-adapter-cache.ts";
import { LISTING_TIMEOUT_MS, type MediaHealth } from "./media-health.ts";
import type { PersonalImageRepo, PersonalImageRow } from "./personal-image-repo.ts";
import type { ResolvedImageModel } from "./resolved-image-model.ts";
import { withOverrides } from "./with-overrides.ts";

type Route = [userId: string, deviceId: string, providerId: string];

/** What only a server has: the way to its people's own computers. */
export interface PersonalMediaAccess {
  readonly repo: PersonalImageRepo;
  /** Whether that computer of the person is connected now and lends the server's address. */
  readonly lends: (...route: Route) => boolean;
  /** Sends requests from that computer, to the address that it lends under the provider's id. */
  readonly fetch: (...route: Route) => HttpFetch;
  readonly socket: (...route: [...Route, headers: Readonly<Record<string, string>>]) => OpenSocket;
}

interface PersonalMediaServersDeps {
  readonly access: PersonalMediaAccess;
  readonly secrets: Pick<SecretStore, "forUser" | "has" | "set" | "delete">;
  readonly adapters: MediaAdapterCache;
  readonly health: MediaHealth;
  readonly cache: ModelCache<ListedMediaModel>;
  /** Whether another kind of provider has the id. */
  readonly isTaken: (providerId: string) => boolean;
  /** Something about the person's servers changed, or whether they can be reached. */
  readonly changed: (userId: string) => void;
  readonly clock: Clock;
}

/**
 * The media servers that people run on their own computers. Each is its owner's alone: for anybody
 * else, admins included, there is none.
 */
export class PersonalMediaServers {
  readonly #deps: PersonalMediaServersDeps;
  /** Those whose computer lent them when it was last looked at. */
  readonly #reachable = new Set<string>();

  constructor(deps: PersonalMediaServersDeps) {
    this.#deps = deps;
  }

  list(userId: string): PersonalImageProvider[] {
    const { access, health, secrets } = this.#deps;
    return access.repo.list(userId).map((row) => {
      const { id, type, preset, name, baseUrl, enabled, deviceId, createdAt } = row;
      const status = health.status(id);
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
        online: this.#isOnline(row),
        hasKey: secrets.has(keyIdOf(row)),
        ...(status && { status }),
        createdAt,
      };
    });
  }

  models(userId: string): ImageModelInfo[] {
    const rows = this.#deps.access.repo.list(userId).filter(({ enabled }) => enabled);
    return rows.flatMap((row) =>
      this.#deps.cache
        .of([row.id])
        .map((model) => infoOf(model, row, this.#isOnline(row)))
        .sort(byName),
    );
  }

  /** A model that its owner is about to use. Fails with a sentence when that isn't possible now. */
  async resolve(
    ref: string,
    { providerId, modelId }: { readonly providerId: string; readonly modelId: string },
    userId: string | null,
  ): Promise<ResolvedImageModel> {
    const row = this.#own(providerId, userId);
    if (!row) throw noSuchModel(ref);
    const { name, deviceId } = row;
    if (!row.enabled) throw new ImageModelUnavailable(`${name} is turned off.`);
    if (!this.#isOnline(row)) {
      throw new ImageModelUnavailable(
        `${name} runs on ${deviceLabel(row)}, which isn't connected.`,
      );
    }
    const model = this.#deps.cache.find(providerId, modelId);
    if (!model) throw notListed(name, modelId);
    const { config, deps, ...way } = await this.#reach(row);
    return {
      adapter: await this.#deps.adapters.get({ config, deps, ...way }),
      info: infoOf(model, row, true),
      config,
      personal: { deviceId, fetch: deps.fetch },
    };
  }

  async test(
    userId: string,
    deviceId: string,
    draft: PersonalImageProviderDraft,
  ): Promise<{ status: ProviderStatus; models: ImageModelInfo[] }> {
    const row = this.#draft(userId, deviceId, draft);
    const { adapters, clock } = this.#deps;
    const { status, models } = await checkDraft({
      draft,
      adapter: async () => (await adapters.forDraft(await this.#reach(row, draft.apiKey))).adapter,
      timeoutMs: LISTING_TIMEOUT_MS,
      clock,
    });
    return { status, models: models.map((model) => withOverrides(model)) };
  }

  /** @param deviceId where a new server runs; one that is known stays on its computer */
  async save(
    userId: string,
    deviceId: string | null,
    draft: PersonalImageProviderDraft,
  ): Promise<PersonalImageProvider> {
    const row = this.#draft(userId, deviceId, draft);
    const { access, adapters, secrets } = this.#deps;
    if (draft.apiKey) {
      await secrets.set({
        id: keyIdOf(row),
        label: `${draft.name} API key`,
        kind: "api_key",
        value: draft.apiKey,
      });
    }
    access.repo.put(row);
    adapters.forget(row.id);
    const saved = (await this.refresh(userId, row.id)).find(({ id }) => id === row.id);
    if (!saved) throw gone();
    return saved;
  }

  remove(userId: string, id: string): void {
    const { access, adapters, cache, changed, health, secrets } = this.#deps;
    const row = this.#own(id, userId);
    if (!row) throw gone();
    access.repo.remove(id);
    adapters.forget(id);
    health.forget(id);
    cache.forget(id);
    secrets.delete(keyIdOf(row));
    this.#reachable.delete(id);
    changed(userId);
  }

  /** Checks the person's servers, or one of them. Those whose computer is away stay as they were. */
  async refresh(userId: string, id?: string): Promise<PersonalImageProvider[]> {
    const rows = this.#usable(userId).filter((row) => id === undefined || row.id === id);
    for (const row of rows) this.#reachable.add(row.id);
    await this.#check(rows);
    this.#deps.changed(userId);
    return this.list(userId);
  }

  /** A computer of the person came, went or lends something else. */
  async devicesChanged(userId: string): Promise<void> {
    const all = this.#deps.access.repo.list(userId);
    if (all.length === 0) return;
    const usable = this.#usable(userId);
    // Its models may have changed while it was away. Marked before anything is awaited, so that
    // only one of two changes in a row checks it.
    const back = usable.filter((row) => !this.#reachable.has(row.id));
    for (const row of all) this.#reachable.delete(row.id);
    for (const row of usable) this.#reachable.add(row.id);
    await this.#check(back);
    this.#deps.changed(userId);
  }

  #own(id: string, userId: string | null): PersonalImageRow | undefined {
    const row = this.#deps.access.repo.get(id);
    return userId !== null && row?.userId === userId ? row : undefined;
  }

  #usable(userId: string): PersonalImageRow[] {
    const rows = this.#deps.access.repo.list(userId);
    return rows.filter((row) => row.enabled && this.#isOnline(row));
  }

  #isOnline({ userId, deviceId, id }: PersonalImageRow): boolean {
    return this.#deps.access.lends(userId, deviceId, id);
  }

  async #check(rows: readonly PersonalImageRow[]): Promise<void> {
    const { health } = this.#deps;
    await Promise.all(rows.map(async (row) => health.check(await this.#reach(row))));
  }

  /** @param typedKey the key of a draft, which goes before the stored one */
  async #reach(row: PersonalImageRow, typedKey?: string): Promise<ReachableMedia> {
    const { access, secrets } = this.#deps;
    const { id, userId, deviceId } = row;
    const ownKey = typedKey || (await secrets.forUser(userId, keyIdOf(row)));
    const headers: Record<string, string> = ownKey ? { authorization: `Bearer ${ownKey}` } : {};
    return {
      config: configOf(row),
      deps: {
        fetch: access.fetch(userId, deviceId, id),
        socket: access.socket(userId, deviceId, id, headers),
      },
      route: [userId, deviceId],
      ownKey,
    };
  }

  #draft(
    userId: string,
    deviceId: string | null,
    draft: PersonalImageProviderDraft,
  ): PersonalImageRow {
    const { id, type, preset, name, parallelRequests, freeAfterRun, models, workflows } = draft;
    const { access, isTaken, clock } = this.#deps;
    const existing = access.repo.get(id);
    if ((existing && existing.userId !== userId) || isTaken(id)) {
      throw new Error("That provider id is taken: add it again.");
    }
    const device = existing?.deviceId ?? deviceId;
    if (!device) throw new Error("Add image servers on your computer from the desktop app there.");
    return {
      id,
      userId,
      deviceId: device,
      type,
      preset: preset ?? null,
      name,
      baseUrl: withoutTrailingSlashes(draft.baseUrl),
      options: {
        ...(parallelRequests && { parallelRequests }),
        ...(freeAfterRun !== undefined && { freeAfterRun }),
        ...(models && { models }),
        ...(workflows && { workflows }),
      },
      enabled: draft.enabled ?? existing?.enabled ?? true,
      createdAt: existing?.createdAt ?? clock.now(),
      deviceName: existing?.deviceName ?? null,
    };
  }
}

const gone = () => new Error("That image server is gone.");

function configOf(row: PersonalImageRow): ImageProviderConfig {
  const { id, type, preset, name, baseUrl, enabled, options } = row;
  return { id, type, ...(preset && { preset }), name, baseUrl, enabled, headers: {}, ...options };
}

function keyIdOf({ userId, id }: PersonalImageRow): string {
  return `provider-user-${userId}-${id}`;
}

const deviceLabel = ({ deviceName }: PersonalImageRow) => deviceName ?? "a removed computer";

/** An admin's overrides are for shared models alone. */
function infoOf(
  model: ListedMediaModel,
  row: PersonalImageRow,
  available: boolean,
): ImageModelInfo {
  const { deviceId } = row;
  return {
    ...withOverrides(model),
    personal: { deviceId, deviceName: deviceLabel(row) },
    available,
  };
}
