import { DEFAULT_LIMITS } from "./relay-protocol.ts";

/** How long links and rooms wait, in milliseconds. Each room or channel may change some of it. */
export interface RelayTiming {
  /** For the WebSocket to open. */
  readonly connectMs: number;
  /** Between two pings. */
  readonly pingMs: number;
  /** A link that is silent for so long is given up. */
  readonly deadMs: number;
  /** For each answer of the other side during a handshake. */
  readonly handshakeMs: number;
  /** Before the next attempt, after so many that failed in a row. */
  readonly backoff: (failures: number) => number;
  /** Must never go back: writers would wait for as long as it did. */
  readonly now: () => number;
}

export const DEFAULT_TIMING: RelayTiming = {
  connectMs: 15_000,
  pingMs: DEFAULT_LIMITS.pingMs,
  deadMs: 50_000,
  handshakeMs: 20_000,
  // Spread, so that everybody who lost the relay doesn't come back to it at one moment.
  backoff: (failures) => Math.min(10_000, 250 * 2 ** (failures - 1)) * (0.75 + Math.random() / 2),
  now: () => performance.now(),
};
