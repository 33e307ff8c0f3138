import type { ProviderStatus } from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";
import type { Clock } from "../../clock.ts";
import type { HealthResult, ListedModel, ModelAdapter, ServerLimits } from "../model-adapter.ts";
import { defaultLimits } from "../model-server.ts";
import { examine, HEALTH_TIMEOUT_MS, providerStatus } from "./examine.ts";
import { type LastLook, lookInterval, needsSignIn } from "./look-intervals.ts";
import type { ModelCache } from "./model-cache.ts";
import type { ReachableProvider } from "./reachable-provider.ts";

/** For all that is asked of a server that is up. */
export const DISCOVERY_TIMEOUT_MS = 15_000;
const CONFIRM_DOWN_MS = 2000;

/** What a look at a provider changed for those who show it. */
export interface LookChanges {
  readonly status: boolean;
  readonly models: boolean;
}

interface ProviderHealthDeps {
  readonly models: ModelCache<ListedModel>;
  readonly adapterOf: (provider: ReachableProvider) => Promise<ModelAdapter>;
  /** False for a provider that was removed while it was being checked. */
  readonly exists: (providerId: string) => boolean;
  readonly clock: Clock;
}

/** What the last check of a provider found. */
interface Finding extends LastLook {
  readonly status: ProviderStatus;
  /** What the server itself says about its capacity. */
  readonly limits?: Partial<ServerLimits>;
  /** While it stays the same, the server's list of models does too. */
  readonly stamp?: string;
}

/** How each provider was at its last check. */
export class ProviderHealth {
  readonly #deps: ProviderHealthDeps;
  readonly #findings = new Map<string, Finding>();
  readonly #looks = new Map<string, Promise<LookChanges>>();

  constructor(deps: ProviderHealthDeps) {
    this.#deps = deps;
  }

  /** Undefined for a provider that was never checked. */
  status(config: ProviderConfig): ProviderStatus | undefined {
    const status = this.#findings.get(config.id)?.status;
    return status && { ...status, queue: this.queue(config) };
  }

  /** What windows show of the limits. */
  queue(config: ProviderConfig): ProviderStatus["queue"] {
    const { parallel, modelsAtOnce } = this.limitsOf(config);
    return { parallel, modelsAtOnce: Number.isFinite(modelsAtOnce) ? modelsAtOnce : null };
  }

  /** What the settings say goes before what the server says, and that before a guess. */
  limitsOf({ id, baseUrl, parallelRequests, modelsAtOnce }: ProviderConfig): ServerLimits {
    const reported = this.#findings.get(id)?.limits;
    const usual = defaultLimits(baseUrl);
    return {
      parallel: parallelRequests ?? reported?.parallel ?? usual.parallel,
      modelsAtOnce: modelsAtOnce ?? reported?.modelsAtOnce ?? usual.modelsAtOnce,
    };
  }

  isUnreachable(config: ProviderConfig): boolean {
    const isDown = this.#findings.get(config.id)?.status.ok === false;
    return isDown && config.enabled && !needsSignIn(config);
  }

  isDue(config: ProviderConfig, soon: boolean): boolean {
    const last = this.#findings.get(config.id);
    if (!config.enabled || !last) return false;
    const now = this.#deps.clock.now();
    // A look that lies ahead was made before the clock was set back.
    const sinceLast = Math.abs(now - last.status.checkedAt);
    return sinceLast >= lookInterval(config, last, now, soon);
  }

  forget(providerId: string): void {
    this.#findings.delete(providerId);
  }

  /** Checks a provider and reads its models anew; answers whether these changed. Never fails for the provider's sake. */
  async check(provider: ReachableProvider): Promise<boolean> {
    return this.#keep(provider.config.id, await this.#examine(provider));
  }

  /** Like `check`, but cheaper where nothing changed. Whoever asks during a look shares it. */
  look(provider: ReachableProvider): Promise<LookChanges> {
    const { id } = provider.config;
    const running = this.#looks.get(id);
    if (running) return running;
    const look = this.#look(provider).finally(() => this.#looks.delete(id));
    this.#looks.set(id, look);
    return look;
  }

  async #look(provider: ReachableProvider): Promise<LookChanges> {
    const { id } = provider.config;
    const before = this.#findings.get(id);
    const wasUp = before?.status.ok === true;
    const same = wasUp && (await this.#glance(provider, before).catch(() => null));
    let examined: Examined = same ? { finding: same } : await this.#examine(provider);
    if (wasUp && !examined.finding.status.ok) {
      // One lost answer doesn't take its models away.
      await this.#deps.clock.sleep(CONFIRM_DOWN_MS);
      examined = await this.#examine(provider);
    }
    const modelsChanged = this.#keep(id, examined);
    const after = this.#findings.get(id);
    return {
      status: statusKey(before?.status) !== statusKey(after?.status),
      models: modelsChanged || wasUp !== (after?.status.ok === true),
    };
  }

  /** Null when the server has to be asked for its models. */
  async #glance(provider: ReachableProvider, before: Finding): Promise<Finding | null> {
    const { clock, adapterOf } = this.#deps;
    if (before.stamp === undefined) return null;
    const adapter = await adapterOf(provider);
    const health = await adapter.health(clock.timeout(HEALTH_TIMEOUT_MS));
    if (!health.ok) return null;
    const stamp = await adapter.modelsStamp?.(clock.timeout(HEALTH_TIMEOUT_MS));
    if (stamp !== before.stamp) return null;
    return { ...before, status: this.#status(provider, health, before.status.modelCount) };
  }

  async #examine(provider: ReachableProvider): Promise<Examined> {
    const { clock, adapterOf } = this.#deps;
    const { health, found } = await examine({
      baseUrl: provider.config.baseUrl,
      adapter: () => adapterOf(provider),
      discover: async (adapter, signal) => ({
        models: await adapter.listModels(signal),
        limits: await adapter.serverLimits?.(signal).catch(() => undefined),
        stamp: await adapter.modelsStamp?.(signal).catch(() => undefined),
      }),
      timeoutMs: DISCOVERY_TIMEOUT_MS,
      clock,
    });
    if (!found) return { finding: { status: this.#status(provider, health, 0) } };
    const { models, limits, stamp } = found;
    const status = this.#status(provider, health, models.length);
    return { models, finding: { status, ...(limits && { limits }), ...(stamp && { stamp }) } };
  }

  #status({ config }: ReachableProvider, health: HealthResult, modelCount: number): ProviderStatus {
    return providerStatus(config.id, health, modelCount, this.#deps.clock.now());
  }

  #keep(id: string, { finding, models }: Examined): boolean {
    if (!this.#deps.exists(id)) return false;
    const { ok, checkedAt } = finding.status;
    const downSince = this.#findings.get(id)?.downSince ?? checkedAt;
    this.#findings.set(id, ok ? finding : { ...finding, downSince });
    return models !== undefined && this.#deps.models.replace(id, models);
  }
}

interface Examined {
  readonly finding: Finding;
  /** Absent when they weren't read: then the known ones stay. */
  readonly models?: readonly ListedModel[];
}

/** What windows show of a status: a new latency alone is no news. */
function statusKey(status: ProviderStatus | undefined): string {
  if (!status) return "";
  const { ok, error, version, modelCount, warnings } = status;
  return JSON.stringify([ok, error, version, modelCount, warnings]);
}
