import type {
  DetectedImageServer,
  ImageModelInfo,
  ImageProviderConfig,
  ImageProviderDraft,
  ImageWorkflow,
  ImageWorkflowSource,
  PersonalImageProvider,
  PersonalImageProviderDraft,
  SavedImageWorkflow,
} from "@velmora/protocol/images";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { isPersonalProviderId, type ProviderStatus, parseModelRef } from "@velmora/protocol/models";
import { type Clock, systemClock } from "../../clock.ts";
import { Listeners } from "../../listeners.ts";
import type { QueueOptions, ServerLimits } from "../../providers/model-adapter.ts";
import { defaultLimits, serverName } from "../../providers/model-server.ts";
import { byPlace } from "../../providers/registry/by-place.ts";
import { checkDraft } from "../../providers/registry/check-draft.ts";
import { KnownSettings } from "../../providers/registry/known-settings.ts";
import { ModelCache } from "../../providers/registry/model-cache.ts";
import { ProviderEditor } from "../../providers/registry/provider-editor.ts";
import type { RequestScheduler } from "../../providers/scheduler/request-scheduler.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
import type { SettingsService } from "../../settings/settings-service.ts";
import type { Database } from "../../store/database.ts";
import { detectImageServers } from "../detect-image-servers.ts";
import type { ImageAdapter, ImageAdapterDeps, ListedMediaModel } from "../media-adapter.ts";
import { ImageModelUnavailable, noSuchModel, notListed } from "./image-model-unavailable.ts";
import {
  type CreateMediaAdapter,
  type DraftAdapter,
  MediaAdapterCache,
  type ReachableMedia,
} from "./media-adapter-cache.ts";
import { mediaConfigFromDraft } from "./media-config-from-draft.ts";
import { LISTING_TIMEOUT_MS, MediaHealth } from "./media-health.ts";
import { type PersonalMediaAccess, PersonalMediaServers } from "./personal-media-servers.ts";
import type { ResolvedImageModel } from "./resolved-image-model.ts";
import { withOverrides } from "./with-overrides.ts";

export interface ImageRegistryDeps {
  readonly database: Database;
  readonly settings: Pick<SettingsService, "effective" | "set">;
  readonly secrets: Pick<
    SecretStore,
    "forSettings" | "forUser" | "has" | "set" | "setFor" | "delete"
  >;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly createAdapter: CreateMediaAdapter;
  readonly adapterDeps: ImageAdapterDeps;
  /** The one of the text models: a server may run both. */
  readonly scheduler: Pick<RequestScheduler, "hold">;
  readonly text: TextProviders;
  /** Reads a workflow that no server is asked about. */
  readonly readWorkflow: (source: ImageWorkflowSource) => Promise<ImageWorkflow>;
  /** Only a server has it: there people may add the media servers of their own computers. */
  readonly personal?: PersonalMediaAccess | undefined;
  readonly clock?: Clock;
}

/** What media providers share with those for text: GPUs, keys and the space of ids. */
export interface TextProviders {
  readonly queue: (id: string) => Queue | null;
  /** Makes the provider's server unload its models. */
  readonly free: (id: string, signal: AbortSignal) => Promise<void>;
  readonly key: (id: string) => Promise<string | undefined>;
  readonly has: (id: string) => boolean;
  /** Whether one of somebody's own text providers has the id. */
  readonly personal: (id: string) => boolean;
}

interface Queue {
  readonly server: string;
  readonly limits: () => ServerLimits;
}

/**
 * Every service and server that makes pictures, clips and sounds: those of the settings, and on a
 * server those that people run on their own computers.
 */
export class ImageProviderRegistry {
  readonly #deps: ImageRegistryDeps;
  readonly #clock: Clock;
  readonly #adapters: MediaAdapterCache;
  readonly #cache: ModelCache<ListedMediaModel>;
  readonly #health: MediaHealth;
  readonly #editor: ProviderEditor<ImageProviderConfig>;
  readonly #personal: PersonalMediaServers | undefined;
  readonly #known = new KnownSettings();
  readonly #syncs = new KeyedQueue<"sync">();
  readonly #statusListeners = new Listeners<ProviderStatus[]>();
  readonly #modelListeners = new Listeners<ImageModelInfo[]>();
  readonly #personalListeners = new Listeners<string>();

  constructor(deps: ImageRegistryDeps) {
    const { database, settings, secrets, env, createAdapter, text, personal } = deps;
    const clock = deps.clock ?? systemClock;
    this.#deps = deps;
    this.#clock = clock;
    this.#adapters = new MediaAdapterCache(createAdapter, {
      secret: (id) => secrets.forSettings(id),
      env: (name) => env[name],
    });
    this.#cache = new ModelCache(database, "image_model_cache", clock.now);
    const isConfigured = (id: string) => this.#configured(id) !== undefined;
    this.#health = new MediaHealth({
      adapters: this.#adapters,
      models: this.#cache,
      exists: (id) => isConfigured(id) || this.isPersonal(id),
      clock,
    });
    this.#editor = new ProviderEditor({
      settings,
      providers: () => settings.effective.imageProviders,
      section: "imageProviders",
      secrets,
      keyIdOf: (id) => `image-provider-${id}`,
      known: this.#known,
    });
    this.#personal =
      personal &&
      new PersonalMediaServers({
        access: personal,
        secrets,
        adapters: this.#adapters,
        health: this.#health,
        cache: this.#cache,
        isTaken: (id) => isConfigured(id) || text.personal(id),
        changed: (userId) => this.#personalListeners.tell(userId),
        clock,
      });
  }

  // ---- Models ----

  /** The shared models, and with a person also that person's own. Asks no server. */
  async listModels(userId?: string): Promise<ImageModelInfo[]> {
    return [...this.#sharedModels(), ...(userId === undefined ? [] : this.personalModels(userId))];
  }

  /** A model for a job. Fails with `ImageModelUnavailable`, whose message is for people. */
  async resolve(
    ref: string,
    { admin, userId }: { readonly admin: boolean; readonly userId: string | null },
  ): Promise<ResolvedImageModel> {
    const parsed = parseModelRef(ref);
    if (!parsed) throw noSuchModel(ref);
    const { providerId, modelId } = parsed;
    if (isPersonalProviderId(providerId)) {
      if (!this.#personal) throw noSuchModel(ref);
      return this.#personal.resolve(ref, parsed, userId);
    }
    const config = this.#configured(providerId);
    if (!config) throw noSuchModel(ref);
    if (!config.enabled) throw new ImageModelUnavailable(`${config.name} is turned off.`);
    const model = this.#cache.find(providerId, modelId);
    if (!model) throw notListed(config.name, modelId);
    const info = withOverrides(model, this.#deps.settings.effective.imageModels.overrides[ref]);
    if (info.hidden && !admin) throw noSuchModel(ref);
    return { adapter: await this.#adapters.get(this.#reach(config)), info, config };
  }

  // ---- Turns on the GPU ----

  /** Waits until the job may run; answers what ends its turn. */
  hold(
    model: ResolvedImageModel,
    signal: AbortSignal,
    options: Pick<QueueOptions, "onWait" | "owner" | "priority"> = {},
  ): Promise<() => void> {
    const { providerId, modelId } = model.info;
    const { server, limits, exclusive } = this.#queueOf(model);
    const job = `image:${providerId}/${modelId}`;
    return this.#deps.scheduler.hold(server, limits, job, signal, { ...options, exclusive });
  }

  /** Makes room on a GPU that a text server uses too. Never fails. */
  async freeText({ sharesGpuWith }: ImageProviderConfig, signal: AbortSignal): Promise<void> {
    // A server that keeps its models may still have room for the job.
    if (sharesGpuWith) await this.#deps.text.free(sharesGpuWith, signal).catch(() => {});
  }

  #queueOf({ config, personal }: ResolvedImageModel): Queue & { readonly exclusive: boolean } {
    const { baseUrl, parallelRequests, sharesGpuWith } = config;
    const shared = sharesGpuWith ? this.#deps.text.queue(sharesGpuWith) : null;
    if (shared) return { ...shared, exclusive: true };
    const usual = defaultLimits(baseUrl);
    const limits = { ...usual, parallel: parallelRequests ?? usual.parallel };
    // The same local address is another server on each computer.
    const way = personal ? `device:${personal.deviceId}|` : "";
    return { server: way + serverName(baseUrl), limits: () => limits, exclusive: false };
  }

  // ---- How the providers are ----

  /** In the order of the settings, without those that were never checked. */
  statusList(): ProviderStatus[] {
    return this.#providers.flatMap(({ id }) => this.#health.status(id) ?? []);
  }

  onStatus(listener: (statuses: ProviderStatus[]) => void): () => void {
    return this.#statusListeners.add(listener);
  }

  /** Tells the shared models. */
  onModels(listener: (models: ImageModelInfo[]) => void): () => void {
    return this.#modelListeners.add(listener);
  }

  /** Tells whose own models changed. */
  onPersonalModels(listener: (userId: string) => void): () => void {
    return this.#personalListeners.add(listener);
  }

  /** Follows a change of the settings: what is new or edited in them is checked at once. */
  syncWithSettings(): Promise<void> {
    return this.#syncs.run("sync", async () => {
      const { imageProviders, imageModels } = this.#deps.settings.effective;
      const news = this.#known.update({ providers: imageProviders, models: imageModels });
      for (const id of news.removed) {
        this.#adapters.forget(id);
        this.#health.forget(id);
      }
      if (news.changed.length > 0) {
        await Promise.all(news.changed.map((id) => this.refresh(id)));
      } else if (news.removed.length > 0 || news.models) {
        this.#tellAll();
      }
    });
  }

  /** Checks every provider that is on, or one, and reads its models anew. */
  async refresh(id?: string): Promise<ProviderStatus[]> {
    const providers = this.#providers.filter(
      (provider) => provider.enabled && (id === undefined || provider.id === id),
    );
    await Promise.all(providers.map((provider) => this.#health.check(this.#reach(provider))));
    this.#tellAll();
    return this.statusList();
  }

  // ---- Adding and removing providers ----

  /** Media servers that run on this computer and aren't configured yet. */
  detect(): Promise<DetectedImageServer[]> {
    const known = new Set(this.#providers.map(({ baseUrl }) => baseUrl));
    return detectImageServers(this.#deps.adapterDeps.fetch, known, this.#clock.timeout);
  }

  /** Speaks to a provider that may not be saved yet. */
  async draftAdapter(draft: ImageProviderDraft): Promise<DraftAdapter> {
    const key = (await this.#keyOf(draft)) || undefined;
    const stored = this.#configured(draft.id)?.apiKey;
    const config = { ...draft, apiKey: stored };
    return this.#adapters.forDraft({ ...this.#reach(config), ownKey: key });
  }

  async test(
    draft: ImageProviderDraft,
  ): Promise<{ status: ProviderStatus; models: ImageModelInfo[] }> {
    const { status, models } = await checkDraft({
      draft,
      adapter: async () => (await this.draftAdapter(draft)).adapter,
      timeoutMs: LISTING_TIMEOUT_MS,
      clock: this.#clock,
    });
    const { overrides } = this.#deps.settings.effective.imageModels;
    return { status, models: models.map((model) => withOverrides(model, overrides[model.ref])) };
  }

  async save(draft: ImageProviderDraft): Promise<ImageProviderConfig> {
    if (this.#deps.text.has(draft.id)) {
      throw new Error(`"${draft.id}" is already a text provider's id: choose another.`);
    }
    const key = await this.#keyOf(draft);
    const config = await this.#editor.save(draft, key, (apiKey) =>
      mediaConfigFromDraft(draft, apiKey),
    );
    this.#adapters.forget(config.id);
    await this.refresh(config.id);
    return config;
  }

  async remove(id: string): Promise<void> {
    await this.#editor.remove(id);
    this.#adapters.forget(id);
    this.#health.forget(id);
    this.#cache.forget(id);
    this.#tellAll();
  }

  /** What it takes to call the provider for something else than making media. */
  async credentials(
    id: string,
  ): Promise<{ apiKey?: string; headers: Readonly<Record<string, string>> } | undefined> {
    const config = this.#configured(id);
    if (!config) return undefined;
    const { apiKey, headers } = await this.#adapters.instance(config);
    return { ...(apiKey && { apiKey }), headers };
  }

  // ---- Workflows ----

  async parseWorkflow(source: ImageWorkflowSource): Promise<ImageWorkflow> {
    const { providerId } = source;
    if (providerId === undefined) return this.#deps.readWorkflow(source);
    const adapter = await this.#adapterOf(providerId);
    if (!adapter.parseWorkflow) {
      throw new ImageModelUnavailable("This image provider has no workflows.");
    }
    return adapter.parseWorkflow(source, this.#clock.timeout(LISTING_TIMEOUT_MS));
  }

  async savedWorkflows(id: string): Promise<SavedImageWorkflow[]> {
    const adapter = await this.#adapterOf(id);
    return (await adapter.savedWorkflows?.(this.#clock.timeout(LISTING_TIMEOUT_MS))) ?? [];
  }

  async #adapterOf(id: string): Promise<ImageAdapter> {
    const config = this.#configured(id);
    if (!config) throw new ImageModelUnavailable(`There's no image provider "${id}".`);
    return this.#adapters.get(this.#reach(config));
  }

  // ---- People's own servers ----

  /** Whether it is one of somebody's own media servers. */
  isPersonal(id: string): boolean {
    return this.#deps.personal?.repo.get(id) !== undefined;
  }

  personalModels(userId: string): ImageModelInfo[] {
    return this.#personal?.models(userId) ?? [];
  }

  personalProviders(userId: string): PersonalImageProvider[] {
    return this.#personal?.servers.list(userId) ?? [];
  }

  async testPersonal(userId: string, deviceId: string, draft: PersonalImageProviderDraft) {
    return this.#requirePersonal().test(userId, deviceId, draft);
  }

  async savePersonal(userId: string, deviceId: string | null, draft: PersonalImageProviderDraft) {
    return this.#requirePersonal().save(userId, deviceId, draft);
  }

  async removePersonal(userId: string, id: string): Promise<void> {
    this.#requirePersonal().servers.remove(userId, id);
  }

  async refreshPersonal(userId: string, id?: string): Promise<PersonalImageProvider[]> {
    return this.#personal?.servers.refresh(userId, id) ?? [];
  }

  async devicesChanged(userId: string): Promise<void> {
    await this.#personal?.servers.devicesChanged(userId);
  }

  // ---- Details ----

  get #providers(): readonly ImageProviderConfig[] {
    return this.#deps.settings.effective.imageProviders;
  }

  #configured(id: string): ImageProviderConfig | undefined {
    return this.#providers.find((provider) => provider.id === id);
  }

  #reach(config: ImageProviderConfig): ReachableMedia {
    return { config, deps: this.#deps.adapterDeps };
  }

  #sharedModels(): ImageModelInfo[] {
    const { overrides } = this.#deps.settings.effective.imageModels;
    const ids = this.#providers.flatMap(({ id, enabled }) => (enabled ? id : []));
    return this.#cache
      .of(ids)
      .map((model) => withOverrides(model, overrides[model.ref]))
      .sort(byPlace);
  }

  /** The key that a draft brings along. */
  async #keyOf(draft: ImageProviderDraft): Promise<string | undefined> {
    const { apiKey, apiKeyFromEnv, apiKeyFromProvider } = draft;
    if (apiKeyFromProvider) return this.#deps.text.key(apiKeyFromProvider);
    return apiKeyFromEnv ? this.#deps.env[apiKeyFromEnv] : apiKey;
  }

  #requirePersonal(): PersonalMediaServers {
    if (this.#personal) return this.#personal;
    throw new Error("Models on your computers need a Velmora server.");
  }

  #tellAll(): void {
    this.#statusListeners.tell(this.statusList());
    this.#modelListeners.tell(this.#sharedModels());
  }
}
