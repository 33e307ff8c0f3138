/** How often providers are looked at, so that their state is known without anybody asking. */
import type { ProviderStatus, ProviderType } from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";

export const WATCH_TICK_MS = 5000;

const LOCAL_CHECK_MS = 30_000;
const HOSTED_CHECK_MS = 300_000;
const DOWN_CHECK_MS = 10_000;
const LONG_DOWN_MS = 300_000;
const LONG_DOWN_CHECK_MS = 30_000;
const SIGN_IN_RETRY_MS = 60_000;

/**
 * Where people sign in to a plan of theirs. A failed check tells of the sign-in, not of the
 * service, so it doesn't take the models away.
 */
const SIGN_IN_TYPES: readonly ProviderType[] = ["chatgpt", "copilot", "claude-code"];

export const needsSignIn = ({ type }: Pick<ProviderConfig, "type">) => SIGN_IN_TYPES.includes(type);

/** The last check of a provider, and since when it has been down. */
export interface LastLook {
  readonly status: Pick<ProviderStatus, "ok" | "checkedAt">;
  readonly downSince?: number;
}

/**
 * Milliseconds from the last check to the next.
 * @param soon somebody is about to use the provider
 */
export function lookInterval(
  provider: Pick<ProviderConfig, "type" | "baseUrl">,
  { status, downSince }: LastLook,
  now: number,
  soon: boolean,
): number {
  const hurry = soon ? 3 : 1;
  if (needsSignIn(provider)) return status.ok ? Number.POSITIVE_INFINITY : SIGN_IN_RETRY_MS;
  if (status.ok) return (isNear(provider) ? LOCAL_CHECK_MS : HOSTED_CHECK_MS) / hurry;
  if (soon) return DOWN_CHECK_MS / hurry;
  const isLongDown = downSince !== undefined && now - downSince >= LONG_DOWN_MS;
  return isLongDown ? LONG_DOWN_CHECK_MS : DOWN_CHECK_MS;
}

function isNear({ type, baseUrl }: Pick<ProviderConfig, "type" | "baseUrl">): boolean {
  return type === "ollama" || type === "llamacpp" || onLocalNetwork(baseUrl);
}

const PRIVATE_IPV4 =
  /^(?:127|10|192\.168|169\.254|172\.(?:1[6-9]|2\d|3[01])|100\.(?:6[4-9]|[7-9]\d|1[01]\d|12[0-7]))\.[\d.]+$/;

/** Whether a look costs nobody anything. Queues ask `isLocalServer`, which is stricter. */
export function onLocalNetwork(baseUrl: string): boolean {
  const host = URL.parse(baseUrl)?.hostname;
  if (!host) return false;
  return (
    !host.includes(".") || /\.(?:local|lan|home|internal)$/.test(host) || PRIVATE_IPV4.test(host)
  );
}
