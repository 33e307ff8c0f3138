/** The first pause after a block; each further one is twice as long. */
const BASE_MS = 2 * 60_000;
const MAX_MS = 20 * 60_000;
/** So many suspicious answers count as a block. */
const STRIKES = 3;

interface Breaker {
  /** 0 while the family may be asked freely. */
  openUntil: number;
  /** Blocks since the last success. */
  trips: number;
  strikes: number;
  /** One request is finding out whether the family answers again. */
  probing: boolean;
  lastOkAt: number | undefined;
}

export interface FamilyHealth {
  readonly state: "ok" | "limited" | "unknown";
  readonly retryAt?: number;
}

/** Leaves families of engines alone that hold requests back, and tries them again after a pause. */
export class Breakers {
  readonly #breakers = new Map<string, Breaker>();

  /** Whether the family may be asked now. Whoever asks then has to say how it went, or `release`. */
  allow(family: string, now: number): boolean {
    const breaker = this.#of(family);
    if (breaker.openUntil === 0) return true;
    if (now < breaker.openUntil || breaker.probing) return false;
    breaker.probing = true;
    return true;
  }

  success(family: string, now: number): void {
    const closed = { openUntil: 0, trips: 0, strikes: 0, probing: false, lastOkAt: now };
    this.#breakers.set(family, closed);
  }

  block(family: string, now: number): void {
    const breaker = this.#of(family);
    breaker.openUntil = now + Math.min(MAX_MS, BASE_MS * 2 ** breaker.trips);
    breaker.trips += 1;
    breaker.strikes = 0;
    breaker.probing = false;
  }

  /** An answer that services give to those whom they hold back without saying so. */
  strike(family: string, now: number): void {
    const breaker = this.#of(family);
    breaker.probing = false;
    breaker.strikes += 1;
    if (breaker.strikes >= STRIKES) this.block(family, now);
  }

  /** The request told nothing about a block, so the next one may find out. */
  release(family: string): void {
    this.#of(family).probing = false;
  }

  health(family: string, now: number): FamilyHealth {
    const { openUntil = 0, lastOkAt } = this.#breakers.get(family) ?? {};
    if (now < openUntil) return { state: "limited", retryAt: openUntil };
    return { state: lastOkAt === undefined ? "unknown" : "ok" };
  }

  lastOkAt(family: string): number | undefined {
    return this.#breakers.get(family)?.lastOkAt;
  }

  #of(family: string): Breaker {
    const known = this.#breakers.get(family);
    if (known) return known;
    const fresh = { openUntil: 0, trips: 0, strikes: 0, probing: false, lastOkAt: undefined };
    this.#breakers.set(family, fresh);
    return fresh;
  }
}
