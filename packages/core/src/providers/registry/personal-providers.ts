import type { ModelInfo, PersonalProviderType, ToolSupport } from "@velmora/protocol/models";
import { isDeviceOnlyPlatform } from "@velmora/protocol/personal-providers";
import type { PersonalProviderDraft } from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import type { Clock } from "../../clock.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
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
import type { PersonalServerRepo, PersonalServerRow } from "./personal-server-repo.ts";
import { configOf, deviceLabel, PersonalServers } from "./personal-servers.ts";
import { DISCOVERY_TIMEOUT_MS, type ProviderHealth } from "./provider-health.ts";
import type { ReachableProvider } from "./reachable-provider.ts";

type Options = Pick<ProviderConfig, "parallelRequests" | "modelsAtOnce" | "vramGiB">;
type Row = PersonalServerRow<PersonalProviderType, Options>;
export type PersonalProviderRepo = PersonalServerRepo<PersonalProviderType, Options>;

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

/** The model servers that people run on their own computers, and how their models are used. */
export class PersonalProviders {
  readonly servers: PersonalServers<PersonalProviderType, Options>;
  readonly #deps: PersonalProvidersDeps;

  constructor(deps: PersonalProvidersDeps) {
    const { access, health, isConfigured } = deps;
    this.#deps = deps;
    this.servers = new PersonalServers({
      ...deps,
      repo: access.repo,
      lends: access.lends,
      status: (row) => health.status(configOf(row)),
      check: (row) => health.check(this.#reach(row)),
      isTaken: (id) => isConfigured(id) || access.imageServer(id),
      refusals: {
        gone: "That provider is gone.",
        noDevice: "Add models on your computer from the desktop app there.",
      },
    });
  }

  models(userId: string): ModelInfo[] {
    const rows = this.servers.enabled(userId);
    if (rows.length === 0) return [];
    const choices = this.#deps.access.toolCalling(userId);
    return rows.flatMap((row) =>
      this.#deps.cache
        .of([row.id])
        .map((model) => ({
          ...infoOf(model, row, choices),
          available: this.servers.isOnline(row),
        }))
        .sort(byName),
    );
  }

  /** The person's provider of that id, whoever else has one. */
  find(id: string, userId: string | null): ReachableProvider | undefined {
    const row = this.servers.own(id, userId);
    return row && this.#reach(row);
  }

  /** A model that its owner is about to use. Fails with a sentence when that isn't possible now. */
  resolve(
    ref: string,
    { providerId, modelId }: { readonly providerId: string; readonly modelId: string },
    userId: string | null,
  ): { readonly provider: ReachableProvider; readonly info: ModelInfo } {
    const row = this.servers.own(providerId, userId);
    if (!row) throw new ModelUnavailableError(`${ref} isn't available.`, "settings/models");
    const obstacle = this.servers.obstacle(row);
    if (obstacle) throw new ModelUnavailableError(obstacle, "settings/personal-models");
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

  async test(userId: string, deviceId: string, draft: PersonalProviderDraft) {
    const { adapters, clock } = this.#deps;
    const { config, deps, ownKey } = this.#reach(this.#rowOf(userId, deviceId, draft));
    const { status, models } = await checkDraft({
      draft,
      adapter: async () => adapters.forDraft(config, deps, draft.apiKey || (await ownKey())),
      timeoutMs: DISCOVERY_TIMEOUT_MS,
      clock,
    });
    return { status, models: models.map((model) => applyOverrides(model, {})) };
  }

  /** @param deviceId where a new provider runs; one that is known stays on its computer */
  async save(userId: string, deviceId: string | null, draft: PersonalProviderDraft) {
    return this.servers.save(this.#rowOf(userId, deviceId, draft), draft.apiKey);
  }

  #rowOf(userId: string, deviceId: string | null, draft: PersonalProviderDraft): Row {
    const { parallelRequests, modelsAtOnce, vramGiB } = draft;
    return this.servers.rowOf(userId, deviceId, draft, {
      ...(parallelRequests && { parallelRequests }),
      ...(modelsAtOnce && { modelsAtOnce }),
      ...(vramGiB && { vramGiB }),
    });
  }

  #reach(row: Row) {
    const { access, adapterDeps, health } = this.#deps;
    const { id, userId, deviceId, baseUrl } = row;
    const config = configOf(row);
    return {
      config,
      deps: { ...adapterDeps, fetch: access.fetch(userId, deviceId, id) },
      // The same local address is another server on each computer.
      server: `device:${deviceId}|${serverName(baseUrl)}`,
      limits: () => health.limitsOf(config),
      ownKey: () => this.servers.key(row),
      route: [userId, deviceId],
    } satisfies ReachableProvider;
  }
}

/** An admin's overrides don't count here: the person's own choice of tool calling is all there is. */
function infoOf(
  model: ListedModel,
  row: Row,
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
