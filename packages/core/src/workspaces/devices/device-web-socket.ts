/*
 * Turns a device's line channel into a `MediaSocket`. `deviceSocket` starts a `ws` service through
 * `links`, wraps the channel in a `RelayedSocket` and hands it out only once the device has said
 * `open`. Lines from the device are parsed and either change the socket's state or go into a queue
 * that the iterator reads. Every way to end leads to `#end`, which counts only the first time;
 * `#cut` also kills the channel.
 */
import { DeviceSocketLine, type DeviceSocketSend } from "@velmora/protocol/device-start";
import { EventQueue } from "../../event-queue.ts";
import { parseJson } from "../../loose-values.ts";
import type { MediaSocket, OpenSocket } from "../../media/requests/media-socket.ts";
import type { LineChannel } from "../line-channel.ts";
import type { DeviceLinks } from "./device-links.ts";

/**
 * Counts from when the channel is there, so it comes on top of the time that `start` may take.
 */
const OPEN_TIMEOUT_MS = 20_000;
/**
 * Bounds what waits unread, not what a socket carries in total: 268,435,456 at once.
 */
const MAX_QUEUED_BYTES = 256 * 1024 * 1024;

/** Opens WebSockets from a person's computer, to the address that it lends under the id `target`. */
export function deviceSocket(
  links: Pick<DeviceLinks, "start">,
  userId: string,
  deviceId: string,
  target: string,
  headers: Readonly<Record<string, string>> = {},
): OpenSocket {
  return async (url, signal) => {
    signal.throwIfAborted();
    // An invalid address throws here, before anything is started on the device.
    const { host } = new URL(url);
    const service = { kind: "ws", target, url, headers: { ...headers } } as const;
    const channel = await links.start(userId, deviceId, service);
    const socket = new RelayedSocket(channel, host, signal);
    await socket.opening;
    return socket;
  };
}

class RelayedSocket implements MediaSocket {
  /** Fails when the connection ends before it opened. */
  readonly opening: Promise<void>;

  readonly #channel: LineChannel;
  readonly #host: string;
  readonly #signal: AbortSignal;
  readonly #opening = Promise.withResolvers<void>();
  readonly #openTimer: NodeJS.Timeout;
  readonly #messages = new EventQueue<string | Uint8Array>();
  #queuedBytes = 0;
  #isOpen = false;
  #isEnded = false;

  constructor(channel: LineChannel, host: string, signal: AbortSignal) {
    this.#channel = channel;
    this.#host = host;
    this.#signal = signal;
    this.opening = this.#opening.promise;
    const late = () => this.#cut(new Error(`The computer didn't connect to ${host} in time.`));
    this.#openTimer = setTimeout(late, OPEN_TIMEOUT_MS).unref();
    signal.addEventListener("abort", this.#aborted, { once: true });
    // The signal may have aborted while the channel was starting, and a listener added after that
    // is never called.
    if (signal.aborted) this.#aborted();
    channel.onLine((text) => {
      const line = DeviceSocketLine.safeParse(parseJson(text)).data;
      // Lines that don't parse are skipped, and so is whatever comes after the end.
      if (line && !this.#isEnded) this.#receive(line);
    });
    // Covers a channel that goes without a `close` or `error` line; after either of those it
    // changes nothing.
    void channel.closed.then(() => this.#end());
  }

  send(text: string): void {
    if (!this.#isEnded) this.#channel.send(JSON.stringify({ text } satisfies DeviceSocketSend));
  }

  close(): void {
    this.#cut();
  }

  async *[Symbol.asyncIterator](): AsyncGenerator<string | Uint8Array> {
    for await (const message of this.#messages) {
      // What is read makes room again under the limit.
      this.#queuedBytes -= message.length;
      yield message;
    }
  }

  #receive(line: DeviceSocketLine): void {
    if ("open" in line) {
      this.#isOpen = true;
      clearTimeout(this.#openTimer);
      this.#opening.resolve();
    } else if ("error" in line) {
      // The code travels on the error, so the caller can tell a refusal from a broken connection.
      this.#end(Object.assign(new Error(line.error), { code: line.code }));
    } else if ("close" in line) {
      this.#end();
    } else if (this.#isOpen) {
      this.#queue("text" in line ? line.text : Buffer.from(line.binary, "base64"));
    }
  }

  #queue(message: string | Uint8Array): void {
    this.#queuedBytes += message.length;
    // The message that crosses the limit is dropped and the socket fails; those queued before it
    // can still be read.
    if (this.#queuedBytes > MAX_QUEUED_BYTES) {
      this.#cut(new Error("Too much came over the connection at once."));
      return;
    }
    this.#messages.push(message);
  }

  /**
   * A field and not a method, so that adding and removing the listener use the same function.
   * Before the opening the abort's reason becomes the failure; afterwards it is an ordinary end.
   */
  readonly #aborted = () => this.#cut(this.#isOpen ? undefined : this.#signal.reason);

  /** Ends it from this side. */
  #cut(error?: unknown): void {
    // Ends before it kills: the kill closes the channel, which calls `#end` without an error, and
    // the first call decides.
    this.#end(error);
    this.#channel.kill();
  }

  #end(error?: unknown): void {
    if (this.#isEnded) return;
    this.#isEnded = true;
    clearTimeout(this.#openTimer);
    this.#signal.removeEventListener("abort", this.#aborted);
    // Without effect once the socket has opened, as that promise is already resolved.
    this.#opening.reject(
      error ?? new Error(`The connection to ${this.#host} ended before it opened.`),
    );
    this.#messages.end(error);
  }
}
