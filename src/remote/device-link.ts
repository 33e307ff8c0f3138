import { parseJson } from "@velmora/core/loose-values";
import { deviceHeaders } from "@velmora/protocol/device-headers";
import {
  DEVICE_LINK_PATH,
  DEVICE_LINK_PING_MS,
  type DeviceHello,
  type DeviceInfo,
  type DeviceToServer,
  ServerToDevice,
} from "@velmora/protocol/device-link";
import { WebSocket } from "ws";
import { answerRequest } from "./answer-request.ts";
import { backoff } from "./backoff.ts";
import { DeviceChannels } from "./device-channels.ts";
import type { DeviceServices } from "./device-services.ts";

/** Rounds that may pass without any sign of life. */
const MISSED_PINGS = 2;
/** The server's close code for a sign-in that it doesn't accept. */
const SIGNED_OUT = 4401;
/** Of a connection that broke. */
const BROKEN = 1006;

export interface DeviceLinkOptions {
  readonly serverUrl: string;
  readonly device: DeviceInfo;
  /** The runner's program; null when there is none for this computer. */
  readonly runner: string | null;
  readonly trustedFolders: () => Promise<readonly string[]>;
  /** What this computer does for the server besides running runners. */
  readonly services: DeviceServices | null;
}

/** Keeps this computer linked to the server, which may then use what the person lends it. */
export interface DeviceLink {
  /** Signs in, or out with null. A token that the server turned down is tried again. */
  setToken(token: string | null): void;
  /** The browsers that this computer relays changed. */
  helloChanged(): void;
  lendingChanged(): void;
  /** With `exiting` the process ends right after. */
  close(options?: { readonly exiting?: boolean }): void;
}

export const createDeviceLink = (options: DeviceLinkOptions): DeviceLink => new Link(options);

class Link implements DeviceLink {
  readonly #options: DeviceLinkOptions;
  readonly #url: string;
  readonly #channels: DeviceChannels;
  #token: string | null = null;
  /** The server turned the token down. */
  #isRefused = false;
  #socket: WebSocket | null = null;
  #failures = 0;
  #retry: NodeJS.Timeout | undefined;
  #watchdog: NodeJS.Timeout | undefined;
  #stopWatching: (() => void) | undefined;

  constructor(options: DeviceLinkOptions) {
    this.#options = options;
    this.#url = options.serverUrl.replace(/^http/, "ws") + DEVICE_LINK_PATH;
    this.#channels = new DeviceChannels(options);
  }

  setToken(token: string | null): void {
    const isRetry = token !== null && this.#isRefused;
    if (token === this.#token && !isRetry) return;
    this.#token = token;
    clearTimeout(this.#retry);
    const socket = this.#socket;
    this.#forgetSocket();
    socket?.close();
    this.#failures = 0;
    this.#connect();
  }

  close({ exiting = false } = {}): void {
    this.setToken(null);
    // Whoever ends the process needn't wait for a watcher of many folders.
    if (!exiting) this.#stopWatching?.();
    this.#stopWatching = undefined;
  }

  helloChanged(): void {
    const socket = this.#socket;
    if (socket) void this.#introduce(socket, (hello) => ({ t: "hello", hello }));
  }

  lendingChanged(): void {
    void this.#options.services?.lendingChanged();
    void this.#channels.lendingChanged();
    const socket = this.#socket;
    if (!socket) return;
    void this.#introduce(socket, ({ lending }) => ({
      t: "event",
      event: "lending.changed",
      lending,
    }));
  }

  #connect(): void {
    if (this.#token === null) return;
    this.#isRefused = false;
    const { device } = this.#options;
    const headers = { Authorization: `Bearer ${this.#token}`, ...deviceHeaders(device) };
    const socket = new WebSocket(this.#url, { headers });
    this.#socket = socket;
    let bytesRead = () => 0;
    socket.on("upgrade", ({ socket: connection }) => {
      bytesRead = () => connection.bytesRead;
    });
    let silentRounds = 0;
    let bytesBefore = 0;
    this.#watchdog = setInterval(() => {
      // Not messages: a large one may take minutes to arrive.
      const bytes = bytesRead();
      silentRounds = bytes > bytesBefore ? 1 : silentRounds + 1;
      bytesBefore = bytes;
      if (silentRounds <= MISSED_PINGS) return;
      this.#lost(socket, BROKEN);
      socket.terminate();
    }, DEVICE_LINK_PING_MS).unref();

    socket.on("open", () => this.#opened(socket));
    socket.on("message", (data, isBinary) => {
      const frame = isBinary
        ? undefined
        : ServerToDevice.safeParse(parseJson(data.toString())).data;
      if (frame && socket === this.#socket) this.#receive(frame, (answer) => send(socket, answer));
    });
    // What went wrong is told by the close that follows.
    socket.on("error", () => {});
    socket.on("close", (code) => this.#lost(socket, code));
  }

  #opened(socket: WebSocket): void {
    if (socket !== this.#socket) return;
    this.#failures = 0;
    this.#stopWatching ??= this.#options.services?.watchHome(() => {
      if (this.#socket) send(this.#socket, { t: "event", event: "home.changed" });
    });
    this.helloChanged();
  }

  #lost(socket: WebSocket, code: number): void {
    if (socket !== this.#socket) return;
    this.#forgetSocket();
    if (code === SIGNED_OUT) {
      this.#isRefused = true;
      return;
    }
    this.#failures += 1;
    this.#retry = setTimeout(() => this.#connect(), backoff(this.#failures)).unref();
  }

  #forgetSocket(): void {
    clearInterval(this.#watchdog);
    this.#socket = null;
    this.#channels.killAll();
  }

  /** Tells the server what this computer says of itself now; a computer that can't, says nothing. */
  async #introduce(
    socket: WebSocket,
    frame: (hello: DeviceHello) => DeviceToServer,
  ): Promise<void> {
    const hello = await this.#options.services?.hello().catch(() => null);
    if (hello && socket === this.#socket) send(socket, frame(hello));
  }

  #receive(frame: ServerToDevice, answer: (frame: DeviceToServer) => Promise<void>): void {
    switch (frame.t) {
      case "ping":
        answer({ t: "pong" });
        break;
      case "open":
        void this.#channels.open(frame.channel, frame.root, answer);
        break;
      case "start":
        void this.#channels.start(frame.channel, frame.service, answer);
        break;
      case "line":
        this.#channels.send(frame.channel, frame.line);
        break;
      case "close":
        this.#channels.close(frame.channel);
        break;
      case "req":
        // To the connection that asked: the next one counts its requests anew.
        void answerRequest(frame, this.#options).then(answer);
        break;
    }
  }
}

/** Settles when the frame is on its way, or can't be sent any more. */
function send(socket: WebSocket, frame: DeviceToServer): Promise<void> {
  return new Promise((resolve) => {
    if (socket.readyState === WebSocket.OPEN) socket.send(JSON.stringify(frame), () => resolve());
    else resolve();
  });
}
