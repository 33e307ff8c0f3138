import type { HandshakeState } from "./noise/handshake-state.ts";

/** Each first message costs the host a key pair and two shared secrets. */
const MAX_HANDSHAKES_PER_MINUTE = 10;

interface WaitingHandshake {
  readonly handshake: HandshakeState;
  readonly attempt: number;
  readonly timer: NodeJS.Timeout;
}

/** The handshakes of one guest's connection to the room. */
export class GuestSlot {
  #waiting: WaitingHandshake | null = null;
  #started: number[] = [];
  /** When the guest came. */
  readonly since: number;

  constructor(since: number) {
    this.since = since;
  }

  /** Counts one more; false if that is too many within a minute. */
  mayStart(now: number): boolean {
    this.#started = this.#started.filter((time) => time > now - 60_000);
    if (this.#started.length >= MAX_HANDSHAKES_PER_MINUTE) return false;
    this.#started.push(now);
    return true;
  }

  /** Keeps a handshake until the guest's last message, or for so long. */
  wait(handshake: HandshakeState, attempt: number, ms: number): void {
    this.forget();
    const timer = setTimeout(() => this.forget(), ms).unref();
    this.#waiting = { handshake, attempt, timer };
  }

  /** The attempt that waits, if any. */
  get attempt(): number | null {
    return this.#waiting?.attempt ?? null;
  }

  take(): HandshakeState | null {
    const handshake = this.#waiting?.handshake ?? null;
    this.forget();
    return handshake;
  }

  forget(): void {
    clearTimeout(this.#waiting?.timer);
    this.#waiting = null;
  }
}
