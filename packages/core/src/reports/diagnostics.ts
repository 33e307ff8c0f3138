/** What a report tells of the backend and its set-up, free of names and secrets. */
import type { ImageProviderConfig } from "@velmora/protocol/images";
import type { McpServerStatus } from "@velmora/protocol/mcp";
import type { ProviderStatus } from "@velmora/protocol/models";
import type { UserPrefs } from "@velmora/protocol/prefs";
import type { ReportDiagnostics, ReportProvider } from "@velmora/protocol/report-diagnostics";
import type { ProviderConfig, SettingsSchema } from "@velmora/protocol/settings";
import { cutText } from "../cut-text.ts";
import type { HttpFetch } from "../http/follow-redirects.ts";
import { probeInference } from "./inference-probes.ts";
import { scrubError } from "./redaction/hide-addresses.ts";
import { hostLabel } from "./redaction/host-label.ts";
import { redactPrefs, redactValue } from "./redaction/redact-value.ts";
import { type PrivateWords, scrubSecrets } from "./redaction/scrub-secrets.ts";
import { backendSystem } from "./system/backend-system.ts";

/**
 * The functions are called while the report is being made. `counts` and `dataBytes` may throw,
 * which leaves their field undefined; an error from `models` fails the whole report.
 */
export interface DiagnosticsFacts {
  readonly kind: "desktop" | "server";
  readonly dataDir: string;
  readonly settings: SettingsSchema;
  readonly prefs: UserPrefs | null;
  readonly providerStatus: readonly ProviderStatus[];
  /** The ids of a provider's models that the person sees. */
  readonly models: (providerId: string) => string[];
  readonly connectors: readonly McpServerStatus[];
  /** How many rows the main tables have. */
  readonly counts: () => Record<string, number>;
  readonly dataBytes: () => number;
  readonly fetch: HttpFetch;
  readonly words: PrivateWords;
}

/**
 * What goes beyond these limits is dropped without a note, and the first ones in the list stay.
 * Providers and image providers are limited separately.
 */
const MAX_PROVIDERS = 40;
const MAX_MODELS = 60;
const MAX_CONNECTORS = 80;
/**
 * Matches whole header names in any case: \"X-Api-Key\" counts, \"X-Api-Key-Id\" doesn't.
 */
const KEY_HEADER = /^(?:authorization|x-api-key|api-key)$/i;

/**
 * Gathers the slow parts first, then builds the report in one go. Settings, preferences and error
 * texts pass through redaction with the same private words.
 */
export async function collectBackendDiagnostics(
  facts: DiagnosticsFacts,
): Promise<ReportDiagnostics> {
  const { kind, dataDir, settings, prefs, connectors, fetch, words } = facts;
  const { providers, imageProviders } = settings;
  // Only what is switched on gets probed, though the report lists the others too. The limit on
  // listed providers doesn't apply here.
  const enabled = [...providers, ...imageProviders].filter((provider) => provider.enabled);
  // Both run at once. Failed probes count as no results, and the field is then left out, while an
  // error of backendSystem rejects the whole report.
  const [system, inference] = await Promise.all([
    backendSystem(dataDir),
    probeInference(fetch, enabled, words).catch(() => []),
  ]);
  const reported = (all: readonly (ProviderConfig | ImageProviderConfig)[]) =>
    all.slice(0, MAX_PROVIDERS).map((provider) => reportProvider(provider, facts));
  return {
    collectedAt: Date.now(),
    backend: {
      ...system,
      kind,
      dataBytes: unlessUnreadable(facts.dataBytes),
      counts: unlessUnreadable(facts.counts),
    },
    settings: redactValue(settings, words),
    ...(prefs && { prefs: redactPrefs(prefs, words) }),
    providers: reported(providers),
    imageProviders: reported(imageProviders),
    ...(inference.length > 0 && { inference }),
    connectors: connectors.slice(0, MAX_CONNECTORS).map(({ type, state, tools, error }) => ({
      type,
      status: state,
      tools: tools.filter((tool) => tool.enabled).length,
      ...(error && { error: scrubError(error, words) }),
    })),
  };
}

/**
 * Of the key only its presence is told: either `apiKey` has a value or a header has one of the
 * known names. Of the address only the host label goes in, cut to 120 characters.
 */
function reportProvider(
  { id, type, baseUrl, enabled, apiKey, headers }: ProviderConfig | ImageProviderConfig,
  { models, providerStatus, words }: DiagnosticsFacts,
): ReportProvider {
  // Limits the list before scrubbing, so no work goes into ids that would be dropped. An empty
  // list leaves the field out.
  const visible = models(id)
    .slice(0, MAX_MODELS)
    .map((model) => cutText(scrubSecrets(model, words), 160));
  // An entry whose `checkedAt` is 0 counts as no status, so its `ok` isn't reported as a result.
  const status = providerStatus.find((one) => one.providerId === id && one.checkedAt > 0);
  return {
    type,
    host: hostLabel(baseUrl).slice(0, 120),
    enabled,
    keySet: Boolean(apiKey) || Object.keys(headers).some((name) => KEY_HEADER.test(name)),
    ...(visible.length > 0 && { models: visible }),
    ...(status && {
      status: {
        ok: status.ok,
        ...(status.version && { version: status.version.slice(0, 80) }),
        ...(status.latencyMs !== null && { latencyMs: status.latencyMs }),
        modelCount: status.modelCount,
        ...(status.error && { error: scrubError(status.error, words) }),
      },
    }),
  };
}

/**
 * Keeps one unreadable number from costing the whole report. `read` has to do its work
 * synchronously: the rejection of a promise that it returned wouldn't be caught here.
 */
function unlessUnreadable<Value>(read: () => Value): Value | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}
