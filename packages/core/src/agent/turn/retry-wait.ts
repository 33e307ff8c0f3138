import type { MessageError } from "@velmora/protocol/messages";

const seconds = (...values: readonly number[]) => values.map((value) => value * 1000);

/** One entry for each retry; after the last one the error stands. */
const NETWORK_RETRY_DELAYS_MS = seconds(5, 10, 15, 30, 60, 120, 240, 480, 960, 1920);
const BUSY_RETRY_DELAYS_MS = seconds(0.5, 1, 2, 4, 8, 15, 30, 60, 120, 240);

/** After these the server is likely to answer soon. */
const BUSY_CODES: readonly string[] = ["provider_busy", "stream_truncated", "provider_timeout"];

/** Nobody waits longer than this for a reply because the provider asks for it. */
const RETRY_AFTER_GIVE_UP_MS = 600_000;

/**
 * How long to wait before the `retry`th new attempt, counted from 1; null for no more attempts.
 * `fraction`, a random one, keeps those who were turned away together from coming back together.
 */
export function retryWaitMs(error: MessageError, retry: number, fraction: number): number | null {
  const isBusy = BUSY_CODES.includes(error.code);
  const delay = (isBusy ? BUSY_RETRY_DELAYS_MS : NETWORK_RETRY_DELAYS_MS)[retry - 1];
  if (delay === undefined) return null;
  const { retryAfterMs } = error;
  if (retryAfterMs === undefined) {
    return isBusy ? Math.round(delay * (1 + fraction * 0.5)) : delay;
  }
  if (retryAfterMs > RETRY_AFTER_GIVE_UP_MS) return null;
  return Math.round(retryAfterMs + (isBusy ? fraction * 500 : 0));
}
