import type {
  ImageModelInfo,
  PersonalImageOptions,
  PersonalImageProviderDraft,
  PersonalImageProviderType,
} from "@velmora/protocol/images";
import type { Clock } from "../../clock.ts";
import type { HttpFetch } from "../../http/follow-redirects.ts";
import { byName } from "../../providers/registry/by-place.ts";
import { checkDraft } from "../../providers/registry/check-draft.ts";
import type { ModelCache } from "../../providers/registry/model-cache.ts";
import type {
  PersonalServerRepo,
  PersonalServerRow,
} from "../../providers/registry/personal-server-repo.ts";
import {
  configOf,
  deviceLabel,
  PersonalServers,
} from "../../providers/registry/personal-servers.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
import type { ListedMediaModel } from "../media-adapter.ts";
import type { OpenSocket } from "../requests/media-socket.ts";
import { ImageModelUnavailable, noSuchModel, notListed } from "./image-model-unavailable.ts";
import type { MediaAdapterCache, ReachableMedia } from "./media-adapter-cache.ts";
import { LISTING_TIMEOUT_MS, type MediaHealth } from "./media-health.ts";
import type { ResolvedImageModel } from "./resolved-image-model.ts";
import { withOverrides } from "./with-overrides.ts";

type Row = PersonalServerRow<PersonalImageProviderType, PersonalImageOptions>;
export type PersonalImageRepo = PersonalServerRepo<PersonalImageProviderType, PersonalImageOptions>;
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

/** The media servers that people run on their own computers, and how their models are used. */
export class PersonalMediaServers {
  readonly servers: PersonalServers<PersonalImageProviderType, PersonalImageOptions>;
  readonly #deps: PersonalMediaServersDeps;

  constructor(deps: PersonalMediaServersDeps) {
    const { access, health } = deps;
    this.#deps = deps;
    this.servers = new PersonalServers({
      ...deps,
      repo: access.repo,
      lends: access.lends,
      status: ({ id }) => health.status(id),
      check: async (row) => health.check(await this.#reach(row)),
      refusals: {
        gone: "That image server is gone.",
        noDevice: "Add image servers on your computer from the desktop app there.",
      },
    });
  }

  models(userId: string): ImageModelInfo[] {
    return this.servers.enabled(userId).flatMap((row) =>
      this.#deps.cache
        .of([row.id])
        .map((model) => infoOf(model, row, this.servers.isOnline(row)))
        .sort(byName),
    );
  }

  /** A model that its owner is about to use. Fails with a sentence when that isn't possible now. */
  async resolve(
    ref: string,
    { providerId, modelId }: { readonly providerId: string; readonly modelId: string },
    userId: string | null,
  ): Promise<ResolvedImageModel> {
    const row = this.servers.own(providerId, userId);
    if (!row) throw noSuchModel(ref);
    const obstacle = this.servers.obstacle(row);
    if (obstacle) throw new ImageModelUnavailable(obstacle);
    const model = this.#deps.cache.find(providerId, modelId);
    if (!model) throw notListed(row.name, modelId);
    const provider = await this.#reach(row);
    return {
      adapter: await this.#deps.adapters.get(provider),
      info: infoOf(model, row, true),
      config: provider.config,
      personal: { deviceId: row.deviceId, fetch: provider.deps.fetch },
    };
  }

  async test(userId: string, deviceId: string, draft: PersonalImageProviderDraft) {
    const row = this.#rowOf(userId, deviceId, draft);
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
  async save(userId: string, deviceId: string | null, draft: PersonalImageProviderDraft) {
    return this.servers.save(this.#rowOf(userId, deviceId, draft), draft.apiKey);
  }

  #rowOf(userId: string, deviceId: string | null, draft: PersonalImageProviderDraft): Row {
    const { preset = null, parallelRequests, freeAfterRun, models, workflows } = draft;
    const row = this.servers.rowOf(userId, deviceId, draft, {
      ...(parallelRequests && { parallelRequests }),
      ...(freeAfterRun !== undefined && { freeAfterRun }),
      ...(models && { models }),
      ...(workflows && { workflows }),
    });
    return { ...row, preset };
  }

  /** @param typedKey the key of a draft, which goes before the stored one */
  async #reach(row: Row, typedKey?: string): Promise<ReachableMedia> {
    const { access } = this.#deps;
    const { id, userId, deviceId } = row;
    const ownKey = typedKey || (await this.servers.key(row));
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
}

/** An admin's overrides are for shared models alone. */
function infoOf(model: ListedMediaModel, row: Row, available: boolean): ImageModelInfo {
  const personal = { deviceId: row.deviceId, deviceName: deviceLabel(row) };
  return { ...withOverrides(model), personal, available };
}
