import { type RawData, WebSocket } from "ws";
import { isRecord, num, parseJson } from "../loose-values.ts";
import { CoopError, offlineError, statusError, unreachableError } from "./coop-error.ts";
import { CloseCode, DEFAULT_LIMITS, MAX_HOST_FRAME } from "./relay-protocol.ts";
import type { RelayTiming } from "./relay-timing.ts";
import { TokenBucket } from "./token-bucket.ts";

export interface LinkHandlers {
  /** Comes before `open` answers the link, and before everything else. */
  opened(link: RelayLink): void;
  text(link: RelayLink, message: Record<string, unknown>): void;
  binary(link: RelayLink, frame: Uint8Array): void;
  closed(link: RelayLink, code: number, reason: string): void;
}

/** Unsent bytes above which writers wait, and at which they go on. */
const HIGH_WATER = 1024 * 1024;
const LOW_WATER = 256 * 1024;
const LONGEST_WAIT_MS = 60_000;

/** One open connection to a room of the relay. It never comes back: rooms open another one. */
export class RelayLink {
  readonly #socket: WebSocket;
  readonly #timing: RelayTiming;
  readonly #end = Promise.withResolvers<void>();
  #over = false;
  #bucket: TokenBucket;
  readonly #waiting = new Set<() => void>();
  readonly #deadTimer: NodeJS.Timeout;
  #pingTimer: NodeJS.Timeout;

  static open(
    url: string,
    timing: RelayTiming,
    handlers: LinkHandlers,
    headers: Readonly<Record<string, string>> = {},
  ): Promise<RelayLink> {
    const socket = new WebSocket(url, {
      headers,
      // Frames are sealed, and were compressed before where that helps.
      perMessageDeflate: false,
      maxPayload: MAX_HOST_FRAME,
      handshakeTimeout: timing.connectMs,
    });
    return new Promise((resolve, reject) => {
      let failure: CoopError | undefined;
      const refused = () =>
        reject(failure ?? new CoopError("network", "The co-op relay can't be reached."));
      // It also keeps errors of an open socket from ending the process; a close follows those.
      socket.on("error", (error) => {
        failure ??= connectError(error);
      });
      socket.on("close", refused);
      socket.on("open", () => {
        socket.off("close", refused);
        const link = new RelayLink(socket, timing, handlers);
        handlers.opened(link);
        resolve(link);
      });
    });
  }

  private constructor(socket: WebSocket, timing: RelayTiming, handlers: LinkHandlers) {
    this.#socket = socket;
    this.#timing = timing;
    const { bytesPerSecond, burstBytes } = DEFAULT_LIMITS;
    this.#bucket = new TokenBucket(bytesPerSecond, burstBytes / 2, timing.now());
    this.#deadTimer = setTimeout(() => this.terminate(), timing.deadMs).unref();
    this.#pingTimer = this.#pingEvery(timing.pingMs);
    socket.on("message", (data, isBinary) => this.#received(data, isBinary, handlers));
    socket.on("close", (code, reason) => {
      this.#ended();
      handlers.closed(this, code, reason.toString());
    });
  }

  get open(): boolean {
    return !this.#over && this.#socket.readyState === WebSocket.OPEN;
  }

  get ended(): Promise<void> {
    return this.#end.promise;
  }

  /** More is waiting to leave than the other side takes. */
  get congested(): boolean {
    return this.#socket.bufferedAmount > HIGH_WATER;
  }

  /** Takes over what the relay's `welcome` says of the room. */
  setLimits(limits: Record<string, unknown>): void {
    const rate = num(limits.bytesPerSecond);
    const burst = num(limits.burstBytes);
    if (rate !== undefined && rate > 0 && burst !== undefined) {
      // The largest frame must fit, or its writer would wait for ever.
      const capacity = Math.max(MAX_HOST_FRAME, burst / 2);
      this.#bucket = new TokenBucket(rate, capacity, this.#timing.now());
    }
    const pingMs = num(limits.pingMs);
    if (pingMs !== undefined && pingMs >= 1000 && pingMs < this.#timing.pingMs && !this.#over) {
      clearInterval(this.#pingTimer);
      this.#pingTimer = this.#pingEvery(pingMs);
    }
  }

  /** Ends when a frame of so many bytes may go, which its writer then sends at once. */
  async writable(bytes: number): Promise<void> {
    while (this.open) {
      const now = this.#timing.now();
      if (this.congested) await this.#woken();
      else if (this.#bucket.take(bytes, now)) return;
      else await this.#woken(this.#bucket.readyAt(bytes, now) - now);
    }
    throw offlineError();
  }

  /** Ends once the operating system has the frame. */
  send(frame: Uint8Array): Promise<void> {
    if (!this.open) return Promise.reject(offlineError());
    return new Promise((resolve, reject) => {
      this.#socket.send(frame, (error) => {
        if (this.#socket.bufferedAmount <= LOW_WATER) this.#wake();
        if (error) reject(offlineError());
        else resolve();
      });
    });
  }

  /** For the small messages that keep a room going. They wait for nothing, and may get lost. */
  post(message: Uint8Array | string): void {
    if (this.open) this.#socket.send(message);
  }

  close(code: number = CloseCode.normal, reason = ""): void {
    this.#ended();
    this.#socket.close(code, reason);
  }

  terminate(): void {
    this.#socket.terminate();
  }

  #pingEvery(ms: number): NodeJS.Timeout {
    return setInterval(() => this.post("ping"), ms).unref();
  }

  #received(data: RawData, isBinary: boolean, handlers: LinkHandlers): void {
    if (this.#over || !Buffer.isBuffer(data)) return;
    this.#deadTimer.refresh();
    if (isBinary) {
      handlers.binary(this, data);
      return;
    }
    // The relay's "pong" is no JSON either.
    const message = parseJson(data.toString());
    if (isRecord(message)) handlers.text(this, message);
  }

  /** Waits for `#wake`, or at most so long. */
  #woken(ms = LONGEST_WAIT_MS): Promise<void> {
    return new Promise((resolve) => {
      // A relay that allows next to nothing asks for a wait that a timer takes for none.
      const timer = setTimeout(() => wake(), Math.min(ms, LONGEST_WAIT_MS));
      const wake = () => {
        clearTimeout(timer);
        this.#waiting.delete(wake);
        resolve();
      };
      this.#waiting.add(wake);
    });
  }

  #wake(): void {
    for (const wake of [...this.#waiting]) wake();
  }

  #ended(): void {
    this.#over = true;
    clearInterval(this.#pingTimer);
    clearTimeout(this.#deadTimer);
    this.#wake();
    this.#end.resolve();
  }
}

/** Why a WebSocket didn't open. */
function connectError(failure: Error): CoopError {
  const status = /^Unexpected server response: (\d+)$/.exec(failure.message)?.[1];
  return status ? statusError(Number(status)) : unreachableError(failure);
}
