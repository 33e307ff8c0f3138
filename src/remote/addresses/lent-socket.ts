import { codeOf } from "@velmora/core/code-of";
import { parseJson } from "@velmora/core/loose-values";
import type { LineChannel } from "@velmora/core/workspaces/line-channel";
import {
  type DeviceSocketLine,
  DeviceSocketSend,
  MAX_SOCKET_FRAME_BYTES,
} from "@velmora/protocol/device-start";
import { WebSocket } from "ws";
import { type LineEmitter, lineChannel } from "../line-emitter.ts";

const SOCKET_OPEN_TIMEOUT_MS = 15_000;
const SOCKET_RECHECK_MS = 5000;

const TOO_LARGE: DeviceSocketLine = {
  error: "That message is too large for the link.",
  code: "too_large",
};

export interface LentSocketOptions {
  readonly url: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly isLent: () => Promise<boolean>;
  readonly onEnd: () => void;
}

export interface LentSocket {
  readonly channel: LineChannel;
  /** Ends it when its address isn't lent any more. */
  recheck(): Promise<void>;
}

/** One WebSocket to a lent address, for as long as that is lent. */
export const lentSocket = (options: LentSocketOptions): LentSocket => new Socket(options);

class Socket implements LentSocket {
  readonly #options: LentSocketOptions;
  readonly #host: string;
  readonly #socket: WebSocket;
  readonly #channel: LineEmitter<DeviceSocketLine>;
  readonly #openTimer: NodeJS.Timeout;
  readonly #recheckTimer: NodeJS.Timeout;
  /** Lines are sent in their order, although each waits for a check. */
  #sending: Promise<void> = Promise.resolve();
  #hasOpened = false;
  #hasFailed = false;
  #isDone = false;

  constructor(options: LentSocketOptions) {
    const { url, headers } = options;
    this.#options = options;
    this.#host = new URL(url).host;
    this.#socket = new WebSocket(url, { headers, maxPayload: MAX_SOCKET_FRAME_BYTES });
    this.#channel = lineChannel(
      () => this.#finish(),
      (line) => {
        this.#sending = this.#sending.then(() => this.#send(line));
      },
    );
    const late: DeviceSocketLine = { error: `${this.#host} didn't answer.`, code: "timeout" };
    this.#openTimer = setTimeout(() => this.#finish(late), SOCKET_OPEN_TIMEOUT_MS).unref();
    this.#recheckTimer = setInterval(() => this.recheck(), SOCKET_RECHECK_MS).unref();
    this.#listen();
  }

  get channel(): LineChannel {
    return this.#channel;
  }

  async recheck(): Promise<void> {
    if (this.#isDone) return;
    const isLent = await this.#options.isLent().catch(() => false);
    if (!isLent) this.#finish({ error: `${this.#host} isn't lent any more.`, code: "refused" });
  }

  #listen(): void {
    const socket = this.#socket;
    socket.on("open", () => {
      if (this.#isDone) return;
      this.#hasOpened = true;
      clearTimeout(this.#openTimer);
      void this.#channel.emit({ open: true });
    });
    socket.on("message", (data: Buffer, isBinary) => {
      if (this.#isDone) return;
      // What comes faster than the link takes it would pile up here.
      socket.pause();
      this.#channel
        .emit(isBinary ? { binary: data.toString("base64") } : { text: data.toString() })
        .finally(() => socket.resume());
    });
    socket.on("error", (error) => {
      this.#hasFailed = true;
      if (codeOf(error) === "WS_ERR_UNSUPPORTED_MESSAGE_LENGTH") this.#finish(TOO_LARGE);
    });
    socket.on("close", () => {
      const isOrderly = this.#hasOpened && !this.#hasFailed;
      this.#finish(
        isOrderly ? { close: true } : { error: `The connection to ${this.#host} failed.` },
      );
    });
  }

  async #send(line: string): Promise<void> {
    const message = DeviceSocketSend.safeParse(parseJson(line)).data;
    if (this.#isDone || !message) return;
    if (Buffer.byteLength(message.text) > MAX_SOCKET_FRAME_BYTES) {
      this.#finish(TOO_LARGE);
      return;
    }
    await this.recheck();
    if (!this.#isDone && this.#socket.readyState === WebSocket.OPEN) {
      this.#socket.send(message.text);
    }
  }

  #finish(last?: DeviceSocketLine): void {
    if (this.#isDone) return;
    this.#isDone = true;
    clearTimeout(this.#openTimer);
    clearInterval(this.#recheckTimer);
    if (last) void this.#channel.emit(last);
    this.#socket.close();
    this.#options.onEnd();
    this.#channel.end();
  }
}
