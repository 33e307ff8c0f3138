/** Asks the local model and media servers of the settings what they run. */
import type { ReportInference, ReportInferenceModel } from "@velmora/protocol/report-diagnostics";
import { codeOf } from "../code-of.ts";
import { cutText } from "../cut-text.ts";
import type { HttpFetch } from "../http/follow-redirects.ts";
import { arr, num, parseJson, rec, str } from "../loose-values.ts";
import { messageOf } from "../message-of.ts";
import { rootUrl, withoutTrailingSlashes } from "../providers/http/api-url.ts";
import { isLocalServer } from "../providers/model-server.ts";
import { scrubError } from "./redaction/hide-addresses.ts";
import { hostLabel } from "./redaction/host-label.ts";
import { type PrivateWords, scrubSecrets } from "./redaction/scrub-secrets.ts";

export interface ProbedServer {
  readonly type: string;
  readonly baseUrl: string;
}

type Found = Partial<Omit<ReportInference, "host">>;

/** Answers undefined for a page that isn't there; a needed one that is missing fails the probe. */
interface Pages {
  needed(url: string): Promise<Record<string, unknown>>;
  optional(url: string): Promise<{ status: number; json: Record<string, unknown> } | undefined>;
}

const MOST_MS = 1500;
const MAX_SERVERS = 12;
const MAX_MODELS = 100;
const MAX_LOADED = 32;
const MAX_DEVICES = 16;

/** Those that tell nothing are only asked whether they answer. */
const REACHABLE_ONLY: readonly string[] = ["a1111", "swarmui", "invokeai", "acestep"];

const PROBES: Readonly<Record<string, (base: string, pages: Pages) => Promise<Found>>> = {
  ollama: probeOllama,
  llamacpp: probeLlamaCpp,
  "openai-compatible": probeOpenAiCompatible,
  comfyui: probeComfyUi,
};

export async function probeInference(
  fetch: HttpFetch,
  providers: readonly ProbedServer[],
  who: PrivateWords,
): Promise<ReportInference[]> {
  const servers = new Map<string, ProbedServer>();
  for (const { type, baseUrl } of providers) {
    const base = withoutTrailingSlashes(baseUrl);
    const isKnown = Object.hasOwn(PROBES, type) || REACHABLE_ONLY.includes(type);
    if (isKnown && isLocalServer(base) && !servers.has(`${type} ${base}`)) {
      servers.set(`${type} ${base}`, { type, baseUrl: base });
    }
  }
  const asked = [...servers.values()].slice(0, MAX_SERVERS);
  return Promise.all(asked.map((server) => probe(fetch, server, who)));
}

async function probe(
  fetch: HttpFetch,
  { type, baseUrl }: ProbedServer,
  who: PrivateWords,
): Promise<ReportInference> {
  // People name their models too.
  const scrubbed = (model: ReportInferenceModel) => ({
    ...model,
    name: cutText(scrubSecrets(model.name, who), 160),
  });
  const host = hostLabel(baseUrl);
  try {
    const ask = PROBES[type];
    const found = ask ? await ask(baseUrl, pagesOf(fetch)) : await reach(fetch, baseUrl);
    const [all, loaded] = [found.models?.map(scrubbed), found.loaded?.map(scrubbed)];
    return { kind: type, host, ...found, models: all, loaded };
  } catch (failure) {
    return { kind: type, host, error: failureText(failure, who) };
  }
}

async function reach(fetch: HttpFetch, url: string): Promise<Found> {
  const response = await fetch(url, { signal: AbortSignal.timeout(MOST_MS) });
  await response.body?.cancel();
  return { notes: { answered: `HTTP ${response.status}` } };
}

function pagesOf(fetch: HttpFetch): Pages {
  const get = async (url: string) => {
    const headers = { accept: "application/json" };
    const response = await fetch(url, { headers, signal: AbortSignal.timeout(MOST_MS) });
    return { status: response.status, json: rec(parseJson(await response.text())) };
  };
  return {
    needed: async (url) => {
      const { status, json } = await get(url);
      if (status < 200 || status > 299) throw new Error(`HTTP ${status}`);
      return json;
    },
    optional: (url) => get(url).catch(() => undefined),
  };
}

function failureText(failure: unknown, who: PrivateWords): string {
  // Some clients name the end of the time as they name any other end.
  const isLate = failure instanceof Error && /^(?:Timeout|Abort)Error$/.test(failure.name);
  if (isLate) return "No answer within 1.5 s.";
  const cause = failure instanceof Error && failure.cause ? failure.cause : failure;
  // That of a name with several addresses has only a code.
  const said = messageOf(cause) || codeOf(cause) || messageOf(failure);
  const message = scrubError(said, who);
  return message.replace(/\b127(?:\.\d{1,3}){3}(?::\d+)?/g, "<address>");
}

// ---- Each kind of server ----

async function probeOllama(base: string, pages: Pages): Promise<Found> {
  const [version, tags, running] = await Promise.all([
    pages.needed(rootUrl(base, "/api/version")),
    pages.optional(rootUrl(base, "/api/tags")),
    pages.optional(rootUrl(base, "/api/ps")),
  ]);
  return {
    version: shortText(version.version, 80),
    models: models(tags?.json.models, MAX_MODELS, ollamaModel),
    loaded: models(running?.json.models, MAX_LOADED, ollamaModel),
  };
}

function ollamaModel(model: Record<string, unknown>): ReportInferenceModel {
  const details = rec(model.details);
  return {
    name: shortText(model.name) ?? shortText(model.model) ?? "unknown",
    sizeBytes: amount(model.size),
    vramBytes: amount(model.size_vram),
    quantization: shortText(details.quantization_level, 40),
    family: shortText(details.family, 60),
    parameters: shortText(details.parameter_size, 40),
    contextLength: amount(model.context_length),
    expiresAt: shortText(model.expires_at, 60),
  };
}

async function probeLlamaCpp(base: string, pages: Pages): Promise<Found> {
  const [props, list, health] = await Promise.all([
    pages.needed(rootUrl(base, "/props")),
    pages.optional(rootUrl(base, "/v1/models")),
    pages.optional(rootUrl(base, "/health")),
  ]);
  const path = shortText(props.model_path, 4096);
  const settings = rec(props.default_generation_settings);
  const status = health?.status ?? 200;
  const notReady = status === 503 ? "loading the model (HTTP 503)" : `HTTP ${status}`;
  return {
    version: shortText(props.build_info, 80),
    slots: amount(props.total_slots),
    models: models(list?.json.data, MAX_MODELS, ({ id }) => ({ name: fileName(id) })),
    ...(path && {
      loaded: [{ name: fileName(path), contextLength: amount(settings.n_ctx) }],
    }),
    ...(status !== 200 && { notes: { health: notReady } }),
  };
}

/** LM Studio and vLLM speak the same protocol, and tell more on pages of their own. */
async function probeOpenAiCompatible(base: string, pages: Pages): Promise<Found> {
  const lmStudio = await pages.optional(rootUrl(base, "/api/v0/models"));
  if (lmStudio?.status === 200 && Array.isArray(lmStudio.json.data)) {
    const all = lmStudio.json.data.slice(0, MAX_MODELS);
    const loaded = all.filter((model) => rec(model).state === "loaded");
    return {
      kind: "lmstudio",
      models: models(all, MAX_MODELS, lmStudioModel),
      loaded: models(loaded, MAX_LOADED, lmStudioModel),
    };
  }
  const [list, version] = await Promise.all([
    pages.needed(`${base}/models`),
    pages.optional(rootUrl(base, "/version")),
  ]);
  return {
    ...(version?.status === 200 && {
      kind: "vllm",
      version: shortText(version.json.version, 80),
    }),
    models: models(list.data, MAX_MODELS, (model) => ({
      name: modelId(model.id),
      contextLength: amount(model.max_model_len),
    })),
  };
}

function lmStudioModel(model: Record<string, unknown>): ReportInferenceModel {
  return {
    name: modelId(model.id),
    quantization: shortText(model.quantization, 40),
    family: shortText(model.arch, 60),
    contextLength: amount(num(model.loaded_context_length) ?? model.max_context_length),
  };
}

async function probeComfyUi(base: string, pages: Pages): Promise<Found> {
  const stats = await pages.needed(rootUrl(base, "/system_stats"));
  const system = rec(stats.system);
  const python = shortText(system.python_version)?.split(/\s/, 1)[0];
  const pytorch = shortText(system.pytorch_version);
  const free = num(system.ram_free);
  return {
    version: shortText(system.comfyui_version, 80),
    devices: arr(stats.devices)
      .slice(0, MAX_DEVICES)
      .map(rec)
      .map((device) => ({
        name: shortText(device.name, 200) ?? "device",
        type: shortText(device.type, 40),
        vramBytes: amount(device.vram_total),
        vramFreeBytes: amount(device.vram_free),
      })),
    notes: {
      ...(python && { python }),
      ...(pytorch && { pytorch }),
      ...(free !== undefined && { "RAM free": `${Math.round(free / 1e9)} GB` }),
    },
  };
}

// ---- Answers of which nothing is promised ----

function shortText(value: unknown, maxChars = 160): string | undefined {
  return str(value)?.slice(0, maxChars) || undefined;
}

function amount(value: unknown): number | undefined {
  const known = num(value);
  return known !== undefined && known >= 0 ? known : undefined;
}

function models(
  list: unknown,
  most: number,
  read: (model: Record<string, unknown>) => ReportInferenceModel,
): ReportInferenceModel[] | undefined {
  return Array.isArray(list) ? list.slice(0, most).map((model) => read(rec(model))) : undefined;
}

/** Some servers name a model by the path of its file, which tells whose computer it is. */
function modelId(id: unknown): string {
  const isPath = /^(?:~?[\\/]|[a-z]:[\\/])/i.test(str(id) ?? "");
  return isPath ? fileName(id) : (shortText(id) ?? "unknown");
}

function fileName(path: unknown): string {
  return shortText(str(path)?.split(/[/\\]/).at(-1)) ?? "unknown";
}
