import { randomUUID } from "node:crypto";
import {
  DEVICE_LINK_PING_MS,
  type DeviceHello,
  DeviceToServer,
  type ServerToDevice,
} from "@velmora/protocol/device-link";
import type { DeviceRequest } from "@velmora/protocol/device-request";
import type { DeviceStart } from "@velmora/protocol/device-start";
import { parseJson } from "../../loose-values.ts";
import { DeviceLinkError } from "../device-link-error.ts";
import type { DeviceSocket } from "../device-socket.ts";
import type { LineChannel } from "../line-channel.ts";
import { DeviceChannel } from "./device-channel.ts";

const HELLO_WAIT_MS = 3000;
/** Pings that may stay without any sign of life. */
const MISSED_PINGS = 2;
const DISCONNECTED = "The device disconnected.";

export interface DeviceLinkDeps {
  readonly socket: DeviceSocket;
  /** The services that count, whatever else the device names. */
  readonly only?: readonly string[] | undefined;
  /** The device said something new about itself. */
  readonly onChange: () => void;
  readonly onHomeChanged: () => void;
  readonly onEnd: () => void;
}

export interface ChannelOptions {
  /** How long the device may take to open the channel. */
  readonly timeoutMs: number;
  readonly onLog?: ((line: string) => void) | undefined;
  readonly signal?: AbortSignal | undefined;
}

/** What a device runs behind a channel: a runner in a folder, or one of its other services. */
export type ChannelWork = { readonly root: string } | { readonly service: DeviceStart };

interface PendingRequest {
  readonly timer: NodeJS.Timeout;
  readonly answered: (value: unknown) => void;
  readonly failed: (error: DeviceLinkError) => void;
}

/** One connection of a device, for as long as it lives. */
export class DeviceLink {
  /** Ends when the device has said what it is, has had its time to, or is gone. */
  readonly ready: Promise<void>;

  readonly #deps: DeviceLinkDeps;
  readonly #ready = Promise.withResolvers<void>();
  readonly #helloWait: NodeJS.Timeout;
  readonly #heartbeat: NodeJS.Timeout;
  readonly #channels = new Map<string, DeviceChannel>();
  readonly #requests = new Map<number, PendingRequest>();
  #hello: DeviceHello | null = null;
  #nextRequest = 1;
  /** Pings sent since the device last gave a sign of life. */
  #unanswered = 0;
  #receivedBytes = 0;

  constructor(deps: DeviceLinkDeps) {
    this.#deps = deps;
    this.ready = this.#ready.promise;
    this.#helloWait = setTimeout(() => this.#ready.resolve(), HELLO_WAIT_MS).unref();
    this.#heartbeat = setInterval(() => this.#beat(), DEVICE_LINK_PING_MS).unref();
  }

  get hello(): DeviceHello | null {
    return this.#hello;
  }

  /** The link ends once the socket's host says that the socket did. */
  close(): void {
    this.#deps.socket.close();
  }

  ended(): void {
    clearInterval(this.#heartbeat);
    clearTimeout(this.#helloWait);
    this.#ready.resolve();
    for (const channel of [...this.#channels.values()]) channel.finish(DISCONNECTED);
    for (const { timer, failed } of this.#requests.values()) {
      clearTimeout(timer);
      failed(new DeviceLinkError("offline", DISCONNECTED));
    }
    this.#requests.clear();
    this.#deps.onEnd();
  }

  request(request: DeviceRequest, timeoutMs: number): Promise<unknown> {
    const id = this.#nextRequest++;
    return new Promise((answered, failed) => {
      const timer = setTimeout(() => {
        this.#requests.delete(id);
        failed(unanswered("timeout"));
      }, timeoutMs).unref();
      this.#requests.set(id, { timer, answered, failed });
      this.#send({ t: "req", id, request });
    });
  }

  async open(
    work: ChannelWork,
    { timeoutMs, onLog, signal }: ChannelOptions,
  ): Promise<LineChannel> {
    signal?.throwIfAborted();
    const id = randomUUID();
    const channel = new DeviceChannel({
      id,
      send: (frame) => this.#send(frame),
      onLog,
      onEnd: () => this.#channels.delete(id),
    });
    this.#channels.set(id, channel);
    // What the device starts too late would run on there, and the next attempt start another.
    const giveUp = () => channel.abandon(unanswered("refused"));
    const timer = setTimeout(giveUp, timeoutMs).unref();
    const abort = () => channel.abandon(signal?.reason);
    signal?.addEventListener("abort", abort, { once: true });
    this.#send(
      "root" in work ? { t: "open", channel: id, ...work } : { t: "start", channel: id, ...work },
    );
    try {
      await channel.opening;
      return channel;
    } finally {
      clearTimeout(timer);
      signal?.removeEventListener("abort", abort);
    }
  }

  receive(message: string): void {
    const frame = DeviceToServer.safeParse(parseJson(message)).data;
    if (!frame) return;
    this.#unanswered = 0;
    switch (frame.t) {
      case "pong":
        break;
      case "hello":
        this.#introduced(frame.hello);
        break;
      case "event":
        if (frame.event === "home.changed") this.#deps.onHomeChanged();
        else this.#lendingChanged(frame.lending);
        break;
      case "res":
        this.#answered(frame);
        break;
      default:
        this.#channels.get(frame.channel)?.receive(frame);
    }
  }

  #introduced(hello: DeviceHello): void {
    const { only } = this.#deps;
    const services = hello.services.filter((service) => !only || only.includes(service));
    this.#hello = { ...hello, services };
    clearTimeout(this.#helloWait);
    this.#ready.resolve();
    this.#deps.onChange();
  }

  #lendingChanged(lending: DeviceHello["lending"]): void {
    if (!this.#hello) return;
    this.#hello = { ...this.#hello, lending };
    this.#deps.onChange();
  }

  #answered({ id, ok, value, code, error }: Extract<DeviceToServer, { t: "res" }>): void {
    const request = this.#requests.get(id);
    if (!request) return;
    this.#requests.delete(id);
    clearTimeout(request.timer);
    const message = error ?? "The device could not do that.";
    if (ok) request.answered(value);
    else request.failed(new DeviceLinkError(code ?? "failed", message));
  }

  #beat(): void {
    // A large message may take minutes to arrive, and holds back the answers to pings.
    const received = this.#deps.socket.receivedBytes();
    if (received > this.#receivedBytes) this.#unanswered = 0;
    this.#receivedBytes = received;
    if (this.#unanswered >= MISSED_PINGS) {
      this.close();
      // The host may take long to notice that nobody answers its closing either.
      this.ended();
      return;
    }
    this.#unanswered++;
    this.#send({ t: "ping" });
  }

  #send(frame: ServerToDevice): void {
    this.#deps.socket.send(frame);
  }
}

const unanswered = (code: DeviceLinkError["code"]) =>
  new DeviceLinkError(code, "The device did not answer.");
