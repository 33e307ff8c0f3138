import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import {
  isPersonalProviderId,
  type ModelInfo,
  type PlanUsage,
  type ProviderStatus,
  parseModelRef,
} from "@velmora/protocol/models";
import type { PersonalProvider } from "@velmora/protocol/personal-providers";
import type {
  DetectedProvider,
  PersonalProviderDraft,
  ProviderDraft,
} from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import type { ModelSource, ResolvedModel } from "../../agent/ports.ts";
import { type Clock, systemClock } from "../../clock.ts";
import { Listeners } from "../../listeners.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
import type { SettingsService } from "../../settings/settings-service.ts";
import type { Database } from "../../store/database.ts";
import type { AdapterDeps, ListedModel, QueueOptions, ServerLimits } from "../model-adapter.ts";
import { defaultLimits, serverName } from "../model-server.ts";
import { ModelHiddenError, ModelUnavailableError } from "../model-unavailable.ts";
import { RequestScheduler } from "../scheduler/request-scheduler.ts";
import { AdapterCache, type CreateAdapter } from "./adapter-cache.ts";
import { applyOverrides } from "./apply-overrides.ts";
import { checkDraft } from "./check-draft.ts";
import { checkError } from "./check-error.ts";
import { configFromDraft } from "./config-from-draft.ts";
import { detectProviders } from "./detect-providers.ts";
import { freeGpu } from "./free-gpu.ts";
import { KnownSettings } from "./known-settings.ts";
import { WATCH_TICK_MS } from "./look-intervals.ts";
import { ModelCache } from "./model-cache.ts";
import { type PersonalAccess, PersonalProviders } from "./personal-providers.ts";
import { PlanReadings } from "./plan-readings.ts";
import { ProviderEditor, unusableId } from "./provider-editor.ts";
import { DISCOVERY_TIMEOUT_MS, ProviderHealth } from "./provider-health.ts";
import type { ReachableProvider } from "./reachable-provider.ts";
import { SharedModels } from "./shared-models.ts";
import { PROBE_TIMEOUT_MS, probeToolCalling, type ToolProbe } from "./tool-probe.ts";

export interface ProviderRegistryDeps {
  readonly database: Database;
  readonly settings: Pick<SettingsService, "effective" | "set">;
  readonly secrets: Pick<
    SecretStore,
    "forSettings" | "forUser" | "has" | "set" | "setFor" | "delete"
  >;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly createAdapter: CreateAdapter;
  readonly adapterDeps: AdapterDeps;
  /** Only a server has it: there people may add the model servers of their own computers. */
  readonly personal?: PersonalAccess | undefined;
  /** False for an account that is gone. */
  readonly isAdmin?: ((userId: string) => boolean) | undefined;
  readonly clock?: Clock;
}

/**
 * Every text model that the backend can reach: those of the providers in the settings, and on a
 * server those that people run on their own computers. Whoever talks to a model asks here for it.
 */
export class ProviderRegistry implements ModelSource {
  /** Where requests to models, and jobs that share a server with them, wait for their turn. */
  readonly scheduler: RequestScheduler;
  readonly #deps: ProviderRegistryDeps;
  readonly #clock: Clock;
  readonly #adapters: AdapterCache;
  readonly #cache: ModelCache<ListedModel>;
  readonly #health: ProviderHealth;
  readonly #shared: SharedModels;
  readonly #personal: PersonalProviders | undefined;
  readonly #known = new KnownSettings();
  readonly #editor: ProviderEditor<ProviderConfig>;
  readonly #plans: PlanReadings;
  readonly #syncs = new KeyedQueue<"sync">();
  readonly #statusListeners = new Listeners<ProviderStatus[]>();
  readonly #modelListeners = new Listeners<ModelInfo[]>();
  readonly #personalListeners = new Listeners<string>();

  constructor(deps: ProviderRegistryDeps) {
    const { database, settings, secrets, env, createAdapter, adapterDeps, personal } = deps;
    const clock = deps.clock ?? systemClock;
    this.#deps = deps;
    this.#clock = clock;
    this.scheduler = new RequestScheduler(clock.now);
    this.#adapters = new AdapterCache({
      createAdapter,
      scheduler: this.scheduler,
      resolvers: { secret: (id) => secrets.forSettings(id), env: (name) => env[name] },
    });
    this.#cache = new ModelCache(database, "model_cache", clock.now);
    const isConfigured = (id: string) => this.#configured(id) !== undefined;
    this.#health = new ProviderHealth({
      models: this.#cache,
      adapterOf: (provider) => this.#adapters.get(provider),
      exists: (id) => isConfigured(id) || this.#isPersonal(id),
      clock,
    });
    this.#shared = new SharedModels({
      settings: () => settings.effective,
      cache: this.#cache,
      isUnreachable: (config) => this.#health.isUnreachable(config),
    });
    this.#personal =
      personal &&
      new PersonalProviders({
        access: personal,
        adapterDeps,
        secrets,
        adapters: this.#adapters,
        health: this.#health,
        cache: this.#cache,
        isConfigured,
        changed: (userId) => this.#personalListeners.tell(userId),
        clock,
      });
    this.#editor = new ProviderEditor({
      settings,
      providers: () => settings.effective.providers,
      section: "providers",
      secrets,
      keyIdOf: (id) => `provider-${id}`,
      known: this.#known,
    });
    this.#plans = new PlanReadings(clock);
  }

  // ---- Models ----

  async resolve(ref: string, userId: string | null = null): Promise<ResolvedModel> {
    const { adapter, info } = await this.#resolve(ref, userId);
    const isPrompted = info.capabilities.tools === "prompted";
    return { adapter: isPrompted ? this.#adapters.withPromptedTools(adapter) : adapter, info };
  }

  /** Fails for a shared model that was hidden from the person; of other refs `resolve` judges. */
  async assertVisible(ref: string, userId: string | null): Promise<void> {
    const parsed = parseModelRef(ref);
    const provider = parsed && this.#configured(parsed.providerId);
    if (provider) this.#assertVisible(await this.#info(provider, parsed.modelId), userId);
  }

  /** The shared models, and with a person also that person's own. */
  async listModels(userId: string | null = null): Promise<ModelInfo[]> {
    return [...this.#shared.list(), ...(userId === null ? [] : this.personalModels(userId))];
  }

  /** A person's own models are nobody's fallback. */
  async firstAvailable(): Promise<string | undefined> {
    const visible = this.#shared.list().filter(({ hidden }) => !hidden);
    return (visible.find(({ available }) => available !== false) ?? visible[0])?.ref;
  }

  avoidSwap(ref: string, current: string): string {
    const wanted = this.#enabledProviderOf(ref);
    const loaded = this.#enabledProviderOf(current);
    if (!wanted || !loaded || serverName(wanted.baseUrl) !== serverName(loaded.baseUrl)) return ref;
    return this.#health.limitsOf(loaded).modelsAtOnce <= 1 ? current : ref;
  }

  /** Reads one model from its server again, to fit its context into the memory budget. */
  async calculate(ref: string): Promise<ModelInfo> {
    const modelId = parseModelRef(ref)?.modelId;
    const provider = this.#enabledProviderOf(ref);
    if (!provider || modelId === undefined) throw unavailable(`${ref} isn't available.`);
    const { name, baseUrl } = provider;
    const adapter = await this.#adapters.get(this.#reach(provider));
    if (adapter.refreshModel) {
      const model = await adapter
        .refreshModel(modelId, this.#clock.timeout(DISCOVERY_TIMEOUT_MS))
        .catch((cause: unknown) => {
          throw new Error(checkError(cause, baseUrl, DISCOVERY_TIMEOUT_MS), { cause });
        });
      if (!model) throw unavailable(`${name} no longer lists ${modelId}.`);
      this.#cache.put(model);
      this.#tellModels();
    } else {
      await this.refresh(provider.id);
    }
    const info = this.#shared.list().find((each) => each.ref === ref);
    if (!info) throw unavailable(`${name} doesn't list ${modelId}.`);
    return info;
  }

  /** Finds out whether a model makes tool calls as its server offers, and keeps to that. */
  async probeTools(ref: string, userId: string | null = null): Promise<ToolProbe> {
    // Never through prompted tools: a call that was read out of the text would count as the model's.
    const { adapter, info } = await this.#resolve(ref, userId);
    const signal = this.#clock.timeout(PROBE_TIMEOUT_MS);
    const probe = await probeToolCalling(adapter, info, signal);
    const toolCalling = probe.native ? "native" : "prompted";
    if (info.personal && userId !== null) {
      this.#personal?.setToolCalling(userId, ref, toolCalling);
    } else {
      const path = ["models", "overrides", ref, "toolCalling"];
      await this.#deps.settings.set("global", path, toolCalling);
      this.#tellModels();
    }
    return probe;
  }

  // ---- Servers and their queues ----

  limits(providerId: string): ServerLimits | null {
    const provider = this.#configured(providerId);
    return provider ? this.#health.limitsOf(provider) : null;
  }

  /** For jobs that aren't chat requests but use the provider's server. */
  queueOf(providerId: string): Pick<ReachableProvider, "server" | "limits"> | null {
    const provider = this.#configured(providerId);
    if (!provider) return null;
    const { server, limits } = this.#reach(provider);
    return { server, limits };
  }

  /** Waits until a sub-agent may start on the model's server; answers how to end its turn. */
  async agentTurn(
    ref: string,
    signal: AbortSignal,
    onWait?: QueueOptions["onWait"],
    userId: string | null = null,
  ): Promise<() => void> {
    const id = parseModelRef(ref)?.providerId ?? "";
    const configured = this.#configured(id);
    const provider = configured ? this.#reach(configured) : this.#personal?.find(id, userId);
    if (!provider) return () => {};
    return this.scheduler.agentTurn(provider.server, provider.limits, signal, onWait);
  }

  /** What it takes to call the provider for something else than chat. */
  async credentials(
    providerId: string,
  ): Promise<{ apiKey?: string; headers: Readonly<Record<string, string>> } | undefined> {
    const provider = this.#configured(providerId);
    if (!provider) return undefined;
    const { apiKey, headers } = await this.#adapters.instance(provider);
    return { ...(apiKey && { apiKey }), headers };
  }

  async rawKey(providerId: string): Promise<string | undefined> {
    return (await this.credentials(providerId))?.apiKey;
  }

  /** Makes an Ollama server unload its models, for a job that needs the same GPU. */
  async freeGpu(providerId: string, signal: AbortSignal): Promise<void> {
    const provider = this.#configured(providerId);
    if (provider?.type !== "ollama") return;
    await freeGpu(this.#deps.adapterDeps.fetch, provider.baseUrl, signal);
  }

  async planUsage(providerId: string): Promise<PlanUsage | null> {
    const provider = this.#configured(providerId);
    if (!provider?.enabled) return null;
    return this.#plans.read(providerId, () => this.#adapters.get(this.#reach(provider)));
  }

  // ---- How the providers are ----

  /** In the order of the settings. */
  statusList(): ProviderStatus[] {
    return this.#providers.map(
      (provider) =>
        this.#health.status(provider) ?? {
          providerId: provider.id,
          ok: false,
          latencyMs: null,
          modelCount: 0,
          warnings: [],
          checkedAt: 0,
          queue: this.#health.queue(provider),
        },
    );
  }

  /** Tells the list of statuses whenever one changed. */
  onStatus(listener: (statuses: ProviderStatus[]) => void): () => void {
    return this.#statusListeners.add(listener);
  }

  /** Tells the shared models whenever one changed. */
  onModels(listener: (models: ModelInfo[]) => void): () => void {
    return this.#modelListeners.add(listener);
  }

  /** Tells whose own models changed. */
  onPersonalModels(listener: (userId: string) => void): () => void {
    return this.#personalListeners.add(listener);
  }

  /** Follows a change of the settings: what is new or edited in them is checked at once. */
  syncWithSettings(): Promise<void> {
    return this.#syncs.run("sync", async () => {
      const news = this.#known.update(this.#deps.settings.effective);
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

  /** Checks every provider, or one, and reads its models anew. */
  async refresh(providerId?: string): Promise<ProviderStatus[]> {
    const providers = this.#selected(providerId).filter(({ enabled }) => enabled);
    await Promise.all(providers.map((provider) => this.#health.check(this.#reach(provider))));
    this.#tellAll();
    return this.statusList();
  }

  /**
   * Looks again at the providers whose last look is long enough ago.
   * @param options.soon somebody is about to use them, so that a look is due earlier
   */
  async recheck({ id, soon = false }: { id?: string; soon?: boolean } = {}): Promise<void> {
    const due = this.#selected(id).filter((provider) => this.#health.isDue(provider, soon));
    const looks = due.map((provider) => this.#health.look(this.#reach(provider)));
    const changes = await Promise.all(looks);
    if (changes.some(({ status }) => status)) this.#statusListeners.tell(this.statusList());
    if (changes.some(({ models }) => models)) this.#tellModels();
  }

  /** Keeps looking at the providers while there is somebody to see it. Returns what ends it. */
  watch(isActive: () => boolean = () => true): () => void {
    return this.#clock.every(WATCH_TICK_MS, () => {
      if (isActive()) this.#recheckAside();
    });
  }

  // ---- Adding and removing providers ----

  detect(): Promise<DetectedProvider[]> {
    const { env, adapterDeps } = this.#deps;
    return detectProviders(this.#providers, env, adapterDeps.fetch, this.#clock.timeout);
  }

  /** Tries out a provider before it is saved. */
  async test(draft: ProviderDraft): Promise<{ status: ProviderStatus; models: ModelInfo[] }> {
    const { adapterDeps, settings } = this.#deps;
    const config = { ...draft, apiKey: undefined };
    const { status, models } = await checkDraft({
      draft,
      adapter: () => this.#adapters.forDraft(config, adapterDeps, this.#keyOf(draft)),
      timeoutMs: DISCOVERY_TIMEOUT_MS,
      clock: this.#clock,
    });
    const { overrides } = settings.effective.models;
    return { status, models: models.map((model) => applyOverrides(model, overrides)) };
  }

  async save(draft: ProviderDraft): Promise<ProviderConfig> {
    if (this.#isPersonal(draft.id)) throw unusableId(draft.id);
    const config = await this.#editor.save(draft, this.#keyOf(draft), (apiKey) =>
      configFromDraft(draft, apiKey),
    );
    this.#adapters.forget(config.id);
    await this.refresh(config.id);
    return config;
  }

  async remove(providerId: string): Promise<void> {
    await this.#editor.remove(providerId);
    this.#adapters.forget(providerId);
    this.#health.forget(providerId);
    this.#cache.forget(providerId);
    this.#tellAll();
  }

  // ---- People's own providers ----

  personalProviders(userId: string): PersonalProvider[] {
    return this.#personal?.servers.list(userId) ?? [];
  }

  personalModels(userId: string): ModelInfo[] {
    return this.#personal?.models(userId) ?? [];
  }

  async testPersonal(userId: string, deviceId: string, draft: PersonalProviderDraft) {
    return this.#requirePersonal().test(userId, deviceId, draft);
  }

  async savePersonal(userId: string, deviceId: string | null, draft: PersonalProviderDraft) {
    return this.#requirePersonal().save(userId, deviceId, draft);
  }

  async removePersonal(userId: string, providerId: string): Promise<void> {
    this.#requirePersonal().servers.remove(userId, providerId);
  }

  async refreshPersonal(userId: string, providerId?: string): Promise<PersonalProvider[]> {
    return this.#personal?.servers.refresh(userId, providerId) ?? [];
  }

  async devicesChanged(userId: string): Promise<void> {
    await this.#personal?.servers.devicesChanged(userId);
  }

  // ---- Details ----

  get #providers(): readonly ProviderConfig[] {
    return this.#deps.settings.effective.providers;
  }

  #configured(id: string): ProviderConfig | undefined {
    return this.#providers.find((provider) => provider.id === id);
  }

  #isPersonal(id: string): boolean {
    return this.#deps.personal?.repo.get(id) !== undefined;
  }

  #selected(id: string | undefined): readonly ProviderConfig[] {
    return id === undefined ? this.#providers : this.#providers.filter((each) => each.id === id);
  }

  #enabledProviderOf(ref: string): ProviderConfig | undefined {
    const provider = this.#configured(parseModelRef(ref)?.providerId ?? "");
    return provider?.enabled ? provider : undefined;
  }

  #reach(config: ProviderConfig): ReachableProvider {
    return {
      config,
      deps: this.#deps.adapterDeps,
      server: serverName(config.baseUrl),
      limits: () => this.limits(config.id) ?? defaultLimits(config.baseUrl),
    };
  }

  /** The model without the layer that describes tools in its prompt. */
  async #resolve(ref: string, userId: string | null): Promise<ResolvedModel> {
    const parsed = parseModelRef(ref);
    if (!parsed) throw unavailable(`Invalid model "${ref}".`);
    const { providerId, modelId } = parsed;
    if (isPersonalProviderId(providerId)) {
      const own = this.#personal?.resolve(ref, parsed, userId);
      if (!own) throw unavailable(`${ref} isn't available.`);
      return { adapter: await this.#adapters.get(own.provider), info: own.info };
    }
    const provider = this.#configured(providerId);
    if (!provider) throw new ModelUnavailableError(`The provider for ${ref} is not configured.`);
    if (!provider.enabled) throw new ModelUnavailableError(`${provider.name} is disabled.`);
    const info = await this.#info(provider, modelId);
    this.#assertVisible(info, userId);
    this.#recheckAside({ id: providerId, soon: true });
    const adapter = await this.#adapters.get(this.#reach(provider));
    return { adapter: await this.#adapters.forPerson(adapter, userId), info };
  }

  async #info(provider: ProviderConfig, modelId: string): Promise<ModelInfo> {
    const listed = this.#shared.listed(provider, modelId);
    if (listed) return listed;
    // A provider that was saved a moment ago may be about to list it.
    await this.#syncs.run("sync", async () => {});
    return this.#shared.listed(provider, modelId) ?? this.#shared.unlisted(provider, modelId);
  }

  /** The backend's own work, which is nobody's, may use hidden models. */
  #assertVisible({ hidden, ref }: ModelInfo, userId: string | null): void {
    const { isAdmin } = this.#deps;
    if (hidden && userId !== null && isAdmin && !isAdmin(userId)) throw new ModelHiddenError(ref);
  }

  #recheckAside(which?: { id: string; soon: boolean }): void {
    this.recheck(which).catch((error: unknown) => {
      this.#deps.adapterDeps.log(`Looking at the model providers failed: ${error}`);
    });
  }

  #keyOf({ apiKey, apiKeyFromEnv }: ProviderDraft): string | undefined {
    return apiKeyFromEnv ? this.#deps.env[apiKeyFromEnv] : apiKey;
  }

  #requirePersonal(): PersonalProviders {
    if (this.#personal) return this.#personal;
    throw new Error("Models on your computers need a Velmora server.");
  }

  #tellModels(): void {
    this.#modelListeners.tell(this.#shared.list());
  }

  #tellAll(): void {
    this.#statusListeners.tell(this.statusList());
    this.#tellModels();
  }
}

const unavailable = (message: string) => new ModelUnavailableError(message, "settings/models");
