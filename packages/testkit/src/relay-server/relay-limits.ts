/** What the relay allows. A room tells these to whoever joins it. */
export interface RelayLimits {
  /** The host and its guests. */
  readonly participants: number;
  readonly bytesPerSecond: number;
  readonly burstBytes: number;
  /** What may come on top of rate and burst before the sender is disconnected. */
  readonly heldBytes: number;
  readonly joinsPerMinute: number;
  readonly createsPerMinute: number;
  /** How long a room waits for its host to come back. */
  readonly roomTtlMs: number;
  /** For a room whose host never came. */
  readonly unclaimedTtlMs: number;
  readonly pingMs: number;
  /** A connection that is silent for so long is closed. */
  readonly idleMs: number;
}

export const RELAY_LIMITS: RelayLimits = {
  participants: 4,
  bytesPerSecond: 4 * 1024 * 1024,
  burstBytes: 16 * 1024 * 1024,
  heldBytes: 16 * 1024 * 1024,
  joinsPerMinute: 30,
  createsPerMinute: 10,
  roomTtlMs: 24 * 3600 * 1000,
  unclaimedTtlMs: 3600 * 1000,
  pingMs: 20_000,
  idleMs: 60_000,
};

/** Says whether somebody may do one more within a minute. */
export class PerMinute {
  #times: { readonly who: string; readonly at: number }[] = [];

  allows(who: string, most: number): boolean {
    const now = performance.now();
    this.#times = this.#times.filter(({ at }) => at > now - 60_000);
    if (this.#times.filter((time) => time.who === who).length >= most) return false;
    this.#times.push({ who, at: now });
    return true;
  }
}
