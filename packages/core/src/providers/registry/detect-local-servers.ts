import {
  DEFAULT_BASE_URLS,
  type LocalServer,
  PROVIDER_LABELS,
  type ProviderType,
} from "@velmora/protocol/models";
import { isRecord, parseJson } from "../../loose-values.ts";

const TIMEOUT_MS = 800;

interface Probe {
  readonly type: LocalServer["type"];
  readonly label: string;
  readonly path: string;
  readonly accepts: (status: number, body: Record<string, unknown>) => boolean;
}

const PROBES: readonly Probe[] = [
  {
    type: "ollama",
    label: PROVIDER_LABELS.ollama,
    path: "/api/version",
    accepts: (status, { version }) => status === 200 && typeof version === "string",
  },
  {
    type: "llamacpp",
    label: PROVIDER_LABELS.llamacpp,
    path: "/health",
    // While it loads its model it answers with an error.
    accepts: (status, body) =>
      (status === 200 && body.status === "ok") || (status === 503 && "error" in body),
  },
  {
    type: "openai-compatible",
    label: "LM Studio",
    path: "/models",
    accepts: (status, { data }) => status === 200 && Array.isArray(data),
  },
];

/** Names a server in the set of those that needn't be looked for. */
export function serverKey(type: ProviderType, baseUrl: string): string {
  return `${type}|${baseUrl}`;
}

/** The model servers that run on this computer, at the addresses where they usually do. */
export async function detectLocalServers(
  fetch: (url: string, init: { readonly signal: AbortSignal }) => Promise<Response>,
  skip: ReadonlySet<string> = new Set(),
  timeout: (ms: number) => AbortSignal = AbortSignal.timeout,
): Promise<LocalServer[]> {
  const found: LocalServer[] = [];
  const looks = PROBES.map(async ({ type, label, path, accepts }) => {
    const baseUrl = DEFAULT_BASE_URLS[type];
    if (skip.has(serverKey(type, baseUrl))) return;
    try {
      const response = await fetch(baseUrl + path, { signal: timeout(TIMEOUT_MS) });
      const body = parseJson(await response.text());
      if (isRecord(body) && accepts(response.status, body)) found.push({ type, baseUrl, label });
    } catch {
      // Whatever went wrong, no such server answers there.
    }
  });
  await Promise.all(looks);
  return found;
}
