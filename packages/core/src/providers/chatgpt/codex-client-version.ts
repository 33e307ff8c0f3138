import { SERVICES } from "@velmora/protocol/build";
import { rec, str } from "../../loose-values.ts";

const LATEST_URL = `${SERVICES.npm.api}/@openai/codex/latest`;
const FALLBACK_CLIENT_VERSION = "0.162.1";
const VERSION_TTL_MS = 6 * 3_600_000;
const RETRY_MS = 5 * 60_000;
const REQUEST_MS = 5000;

/** The plan's service lists its newest models only to a new version of its own tool. */
export class CodexClientVersion {
  #version: string | undefined;
  #goodUntil = 0;

  async read(fetch: typeof globalThis.fetch, now = Date.now()): Promise<string> {
    if (this.#version === undefined || now >= this.#goodUntil) {
      const latest = await latestVersion(fetch);
      this.#version = latest ?? this.#version;
      this.#goodUntil = now + (latest ? VERSION_TTL_MS : RETRY_MS);
    }
    return this.#version ?? FALLBACK_CLIENT_VERSION;
  }
}

const shared = new CodexClientVersion();

export const codexClientVersion = (fetch: typeof globalThis.fetch) => shared.read(fetch);

async function latestVersion(fetch: typeof globalThis.fetch): Promise<string | undefined> {
  try {
    const response = await fetch(LATEST_URL, {
      headers: { accept: "application/json" },
      signal: AbortSignal.timeout(REQUEST_MS),
    });
    const version = str(rec(await response.json()).version);
    return response.ok && version && /^\d+\.\d+\.\d+$/.test(version) ? version : undefined;
  } catch {
    // Any version does for talking to the service.
    return undefined;
  }
}
