import type { ModelInfo, ProviderStatus, ToolSupport } from "@velmora/protocol/models";
import { isDeviceOnlyPlatform, type PersonalProvider } from "@velmora/protocol/personal-providers";
import type { PersonalProviderDraft } from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import type { Clock } from "../../clock.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
import { withoutTrailingSlashes } from "../http/api-url.ts";
import type { AdapterDeps, ListedModel } from "../model-adapter.ts";
import { serverName } from "../model-server.ts";
import { ModelUnavailableError } from "../model-unavailable.ts";
import type { AdapterCache } from "./adapter-cache.ts";
import { applyOverrides } from "./apply-overrides.ts";
import { byName } from "./by-place.ts";
import { checkDraft } from "./check-draft.ts";
import { calculated } from "./context-calculation.ts";
import { fallbackModel } from "./fallback-model.ts";
import type { ModelCache } from "./model-cache.ts";
import type { PersonalProviderRepo, PersonalProviderRow } from "./personal-provider-repo.ts";
import { DISCOVERY_TIMEOUT_MS, type ProviderHealth } from "./provider-health.ts";
import type { ReachableProvider } from "./reachable-provider.ts";

/** What only a server has: the way to its people's own computers. */
export interface PersonalAccess {
  readonly repo: PersonalProviderRepo;
  /** Whether a person's own image server has this id. */
  readonly imageServer: (id: string) => boolean;
  /** Whether that computer of the person is connected now and lends the provider's address. */
  readonly lends: (userId: string, deviceId: string, providerId: string) => boolean;
  /** Sends requests from that computer, to the address that it lends under the provider's id. */
  readonly fetch: (userId: string, deviceId: string, providerId: string) => AdapterDeps["fetch"];
  /** The person's choices of tool calling, by model ref. */
  readonly toolCalling: (userId: string) => ReadonlyMap<string, ToolSupport>;
  readonly setToolCalling: (userId: string, ref: string, value: ToolSupport) => void;
}

interface PersonalProvidersDeps {
  readonly access: PersonalAccess;
  readonly adapterDeps: AdapterDeps;
  readonly secrets: Pick<SecretStore, "forUser" | "has" | "set" | "delete">;
  readonly adapters: AdapterCache;
  readonly health: ProviderHealth;
  readonly cache: ModelCache<ListedModel>;
  readonly isConfigured: (providerId: string) => boolean;
  /** Something about the person's providers changed, or whether they can be reached. */
  readonly changed: (userId: string) => void;
  readonly clock: Clock;
}

/**
 * The model servers that people run on their own computers. Each is its owner's alone: nobody else
 * lists or uses its models, admins included.
 */
export class PersonalProviders {
  readonly #deps: PersonalProvidersDeps;
  /** Those whose computer lent them when it was last looked at. */
  readonly #reachable = new Set<string>();

  constructor(deps: PersonalProvidersDeps) {
    this.#deps = deps;
  }

  list(userId: string): PersonalProvider[] {
    return this.#deps.access.repo.list(userId).map((row) => {
      const { id, type, name, baseUrl, enabled, deviceId, createdAt } = row;
      const status = this.#deps.health.status(configOf(row));
      return {
        id,
        type,
        name,
        baseUrl,
        enabled,
        deviceId,
        deviceName: row.deviceName ?? "A removed computer",
        online: this.#isOnline(row),
        hasKey: this.#deps.secrets.has(keyIdOf(row)),
        ...row.options,
        ...(status && { status }),
        createdAt,
      };
    });
  }

  models(userId: string): ModelInfo[] {
    const rows = this.#deps.access.repo.list(userId).filter(({ enabled }) => enabled);
    if (rows.length === 0) return [];
    const choices = this.#deps.access.toolCalling(userId);
    return rows.flatMap((row) =>
      this.#deps.cache
        .of([row.id])
        .map((model) => ({ ...infoOf(model, row, choices), available: this.#isOnline(row) }))
        .sort(byName),
    );
  }

  /** The person's provider of that id, whoever else has one. */
  find(id: string, userId: string | null): ReachableProvider | undefined {
    const row = this.#own(id, userId);
    return row && this.#reach(row);
  }

  /** A model that its owner is about to use. Fails with a sentence when that isn't possible now. */
  resolve(
    ref: string,
    { providerId, modelId }: { readonly providerId: string; readonly modelId: string },
    userId: string | null,
  ): { readonly provider: ReachableProvider; readonly info: ModelInfo } {
    const row = this.#own(providerId, userId);
    if (!row) throw new ModelUnavailableError(`${ref} isn't available.`, "settings/models");
    if (!row.enabled) {
      throw new ModelUnavailableError(`${row.name} is turned off.`, "settings/personal-models");
    }
    if (!this.#isOnline(row)) {
      throw new ModelUnavailableError(
        `${row.name} runs on ${deviceLabel(row)}, which isn't connected.`,
        "settings/personal-models",
      );
    }
    const model =
      this.#deps.cache.find(providerId, modelId) ?? fallbackModel(configOf(row), modelId);
    const choices = this.#deps.access.toolCalling(row.userId);
    return {
      provider: this.#reach(row),
      info: { ...infoOf(model, row, choices), available: true },
    };
  }

  setToolCalling(userId: string, ref: string, value: ToolSupport): void {
    this.#deps.access.setToolCalling(userId, ref, value);
    this.#deps.changed(userId);
  }

  async test(
    userId: string,
    deviceId: string,
    draft: PersonalProviderDraft,
  ): Promise<{ status: ProviderStatus; models: ModelInfo[] }> {
    const row = this.#draft(userId, deviceId, draft);
    const { config, deps, ownKey } = this.#reach(row);
    const { adapters, clock } = this.#deps;
    const { status, models } = await checkDraft({
      draft,
      adapter: async () => adapters.forDraft(config, deps, draft.apiKey || (await ownKey())),
      timeoutMs: DISCOVERY_TIMEOUT_MS,
      clock,
    });
    return { status, models: models.map((model) => applyOverrides(model, {})) };
  }

  /** @param deviceId where a new provider runs; one that is known stays on its computer */
  async save(
    userId: string,
    deviceId: string | null,
    draft: PersonalProviderDraft,
  ): Promise<PersonalProvider> {
    const row = this.#draft(userId, deviceId, draft);
    if (draft.apiKey) {
      await this.#deps.secrets.set({
        id: keyIdOf(row),
        label: `${draft.name} API key`,
        kind: "api_key",
        value: draft.apiKey,
      });
    }
    this.#deps.access.repo.put(row);
    this.#deps.adapters.forget(row.id);
    const providers = await this.refresh(userId, row.id);
    const saved = providers.find(({ id }) => id === row.id);
    if (!saved) throw new Error("That provider is gone.");
    return saved;
  }

  remove(userId: string, id: string): void {
    const row = this.#own(id, userId);
    if (!row) throw new Error("That provider is gone.");
    this.#deps.access.repo.remove(id);
    this.#deps.adapters.forget(id);
    this.#deps.health.forget(id);
    this.#deps.cache.forget(id);
    this.#deps.secrets.delete(keyIdOf(row));
    this.#reachable.delete(id);
    this.#deps.changed(userId);
  }

  /** Checks the person's providers, or one of them. Those whose computer is away stay as they were. */
  async refresh(userId: string, id?: string): Promise<PersonalProvider[]> {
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

  #own(id: string, userId: string | null): PersonalProviderRow | undefined {
    const row = this.#deps.access.repo.get(id);
    return userId !== null && row?.userId === userId ? row : undefined;
  }

  #usable(userId: string): PersonalProviderRow[] {
    const rows = this.#deps.access.repo.list(userId);
    return rows.filter((row) => row.enabled && this.#isOnline(row));
  }

  #isOnline({ userId, deviceId, id }: PersonalProviderRow): boolean {
    return this.#deps.access.lends(userId, deviceId, id);
  }

  async #check(rows: readonly PersonalProviderRow[]): Promise<void> {
    await Promise.all(rows.map((row) => this.#deps.health.check(this.#reach(row))));
  }

  #reach(row: PersonalProviderRow) {
    const { access, adapterDeps, health, secrets } = this.#deps;
    const { id, userId, deviceId, baseUrl } = row;
    const config = configOf(row);
    return {
      config,
      deps: { ...adapterDeps, fetch: access.fetch(userId, deviceId, id) },
      // The same local address is another server on each computer.
      server: `device:${deviceId}|${serverName(baseUrl)}`,
      limits: () => health.limitsOf(config),
      ownKey: () => secrets.forUser(userId, keyIdOf(row)),
      route: [userId, deviceId],
    } satisfies ReachableProvider;
  }

  #draft(
    userId: string,
    deviceId: string | null,
    draft: PersonalProviderDraft,
  ): PersonalProviderRow {
    const { id, type, name, parallelRequests, modelsAtOnce, vramGiB } = draft;
    const { access, isConfigured, clock } = this.#deps;
    const existing = access.repo.get(id);
    const isTaken = existing && existing.userId !== userId;
    if (isTaken || isConfigured(id) || access.imageServer(id)) {
      throw new Error("That provider id is taken: add it again.");
    }
    const device = existing?.deviceId ?? deviceId;
    if (!device) throw new Error("Add models on your computer from the desktop app there.");
    return {
      id,
      userId,
      deviceId: device,
      type,
      name,
      baseUrl: withoutTrailingSlashes(draft.baseUrl),
      options: {
        ...(parallelRequests && { parallelRequests }),
        ...(modelsAtOnce && { modelsAtOnce }),
        ...(vramGiB && { vramGiB }),
      },
      enabled: draft.enabled ?? existing?.enabled ?? true,
      createdAt: existing?.createdAt ?? clock.now(),
      deviceName: existing?.deviceName ?? null,
      devicePlatform: existing?.devicePlatform ?? null,
    };
  }
}

function configOf({ id, type, name, baseUrl, enabled, options }: PersonalProviderRow) {
  return { id, type, name, baseUrl, enabled, headers: {}, ...options } satisfies ProviderConfig;
}

function keyIdOf({ userId, id }: PersonalProviderRow): string {
  return `provider-user-${userId}-${id}`;
}

const deviceLabel = ({ deviceName }: PersonalProviderRow) => deviceName ?? "a removed computer";

/** An admin's overrides don't count here: the person's own choice of tool calling is all there is. */
function infoOf(
  model: ListedModel,
  row: PersonalProviderRow,
  choices: ReadonlyMap<string, ToolSupport>,
): ModelInfo {
  const toolCalling = choices.get(model.ref);
  const overrides = toolCalling ? { [model.ref]: { toolCalling } } : {};
  const exclusive = isDeviceOnlyPlatform(row.devicePlatform);
  return {
    ...applyOverrides(calculated(model, configOf(row)), overrides),
    personal: {
      deviceId: row.deviceId,
      deviceName: deviceLabel(row),
      ...(exclusive && { exclusive }),
    },
  };
}
