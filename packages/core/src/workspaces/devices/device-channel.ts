import type { DeviceToServer, ServerToDevice } from "@velmora/protocol/device-link";
import { DeviceLinkError } from "../device-link-error.ts";
import type { ChannelExit, LineChannel } from "../line-channel.ts";

export type ChannelFrame = Extract<DeviceToServer, { readonly channel: string }>;

export interface DeviceChannelDeps {
  readonly id: string;
  readonly send: (frame: ServerToDevice) => void;
  /** Gets what the program behind the channel writes to its error output. */
  readonly onLog?: ((line: string) => void) | undefined;
  readonly onEnd: () => void;
}

/** One line channel over a device's link, from the moment in which the device is asked for it. */
export class DeviceChannel implements LineChannel {
  /** Fails when the channel ends before the device has opened it. */
  readonly opening: Promise<void>;
  readonly closed: Promise<ChannelExit>;

  readonly #deps: DeviceChannelDeps;
  readonly #opening = Promise.withResolvers<void>();
  readonly #closed = Promise.withResolvers<ChannelExit>();
  /** What came before anybody listened. */
  #early: string[] = [];
  #onLine: ((line: string) => void) | null = null;
  #ended = false;

  constructor(deps: DeviceChannelDeps) {
    this.#deps = deps;
    this.opening = this.#opening.promise;
    this.closed = this.#closed.promise;
  }

  send(line: string): void {
    if (!this.#ended) this.#deps.send({ t: "line", channel: this.#deps.id, line });
  }

  onLine(handler: (line: string) => void): void {
    this.#onLine = handler;
    const early = this.#early;
    this.#early = [];
    for (const line of early) handler(line);
  }

  kill(): void {
    this.#tellEnd();
    this.finish("Closed.");
  }

  /** Ends a channel that nobody waits for any more. */
  abandon(reason: unknown): void {
    this.#tellEnd();
    this.#end(reason);
  }

  receive(frame: ChannelFrame): void {
    switch (frame.t) {
      case "opened":
        this.#opening.resolve();
        break;
      case "line":
        if (this.#onLine) this.#onLine(frame.line);
        else this.#early.push(frame.line);
        break;
      case "log":
        this.#deps.onLog?.(frame.line);
        break;
      case "closed":
        this.finish(frame.reason);
        break;
    }
  }

  /** The reason is for people, who see it when the channel had not opened yet. */
  finish(reason: string): void {
    this.#end(new DeviceLinkError("refused", reason));
  }

  #tellEnd(): void {
    if (!this.#ended) this.#deps.send({ t: "close", channel: this.#deps.id });
  }

  #end(error: unknown): void {
    if (this.#ended) return;
    this.#ended = true;
    this.#deps.onEnd();
    this.#opening.reject(error);
    this.#closed.resolve({ code: null, signal: null });
  }
}
