import {
  type DeviceLending,
  type DeviceService,
  NO_LENDING,
} from "@velmora/protocol/device-lending";
import type { DeviceHello } from "@velmora/protocol/device-link";
import { type DeviceRequest, REQUEST_SERVICE } from "@velmora/protocol/device-request";
import type { DeviceStart } from "@velmora/protocol/device-start";
import { Listeners } from "../../listeners.ts";
import { DeviceLinkError } from "../device-link-error.ts";
import type { AttachedDevice, DeviceSocket } from "../device-socket.ts";
import type { LineChannel } from "../line-channel.ts";
import { DeviceLink } from "./device-link.ts";

const REQUEST_TIMEOUT_MS = 30_000;
const OPEN_TIMEOUT_MS = 15_000;
/** A person may have to answer ssh, a model may have to load, a connector may have to be fetched. */
const START_TIMEOUT_MS: Readonly<Record<DeviceStart["kind"], number>> = {
  ssh: 150_000,
  http: 900_000,
  ws: 30_000,
  mcp: 120_000,
};

/** What a connected device does for this server. */
export interface LinkedDevice {
  /** The services that it offers; newer devices may name some that are unknown here. */
  readonly services: readonly string[];
  readonly lending: DeviceLending;
  readonly home: string | null;
  readonly sep: DeviceHello["sep"];
  readonly os: string | null;
  /** The version of its app. */
  readonly app: string | null;
}

/** A device that never says what it is can run runners and nothing else. */
const LEGACY: LinkedDevice = {
  services: ["runner"],
  lending: NO_LENDING,
  home: null,
  sep: "/",
  os: null,
  app: null,
};

export interface AttachOptions {
  readonly signInId?: string | undefined;
  /** The services that count, whatever else the device offers. */
  readonly only?: readonly string[] | undefined;
}

export interface StartOptions {
  /** Gets what the program behind the channel writes to its error output. */
  readonly onLog?: ((line: string) => void) | undefined;
  /** Gives up waiting for the channel to open; one that is open is ended by its `kill`. */
  readonly signal?: AbortSignal | undefined;
}

interface Entry {
  readonly userId: string;
  readonly deviceId: string;
  readonly signInId: string | undefined;
  readonly link: DeviceLink;
}

/**
 * The computers and browsers that people lend to this backend, each over one connection that it
 * keeps open. What a device is asked fails with a `DeviceLinkError`.
 */
export class DeviceLinks {
  /** In the order in which the devices came; one that comes again before it went keeps its place. */
  readonly #entries = new Map<string, Entry>();
  readonly #changed = new Listeners<string>();
  readonly #homeChanged = new Listeners<Pick<Entry, "userId" | "deviceId">>();

  /** Tells the account whose devices came, went or changed what they lend. */
  onDevicesChanged(listener: (userId: string) => void): () => void {
    return this.#changed.add(listener);
  }

  /** What a device's home folder holds for agents has changed. */
  onHomeChanged(listener: (userId: string, deviceId: string) => void): () => void {
    return this.#homeChanged.add(({ userId, deviceId }) => listener(userId, deviceId));
  }

  /** Takes a device's connection, in place of an older one. */
  attach(
    userId: string,
    deviceId: string,
    socket: DeviceSocket,
    { signInId, only }: AttachOptions = {},
  ): AttachedDevice {
    const key = keyOf(userId, deviceId);
    this.#entries.get(key)?.link.close();
    const isCurrent = () => this.#entries.get(key)?.link === link;
    const link = new DeviceLink({
      socket,
      only,
      onChange: () => this.#changed.tell(userId),
      onHomeChanged: () => {
        if (isCurrent()) this.#homeChanged.tell({ userId, deviceId });
      },
      onEnd: () => {
        if (!isCurrent()) return;
        this.#entries.delete(key);
        this.#changed.tell(userId);
      },
    });
    this.#entries.set(key, { userId, deviceId, signInId, link });
    this.#changed.tell(userId);
    return { receive: (message) => link.receive(message), closed: () => link.ended() };
  }

  online(userId: string, deviceId: string): boolean {
    return this.#entries.has(keyOf(userId, deviceId));
  }

  /** The person's devices that are connected now, the longest connected first. */
  devices(userId: string): string[] {
    const own = [...this.#entries.values()].filter((entry) => entry.userId === userId);
    return own.map(({ deviceId }) => deviceId);
  }

  /** Null while the device isn't connected. */
  info(userId: string, deviceId: string): LinkedDevice | null {
    const link = this.#find(userId, deviceId);
    if (!link) return null;
    if (!link.hello) return LEGACY;
    const { services, lending, home, sep, os, app } = link.hello;
    return { services, lending, home, sep, os, app };
  }

  /** The same, once a device that has just come has said what it is. */
  async ready(userId: string, deviceId: string): Promise<LinkedDevice | null> {
    await this.#find(userId, deviceId)?.ready;
    return this.info(userId, deviceId);
  }

  /** All that the device said of itself; null until then. */
  hello(userId: string, deviceId: string): DeviceHello | null {
    return this.#find(userId, deviceId)?.hello ?? null;
  }

  /** Whether the device is there now and its person lets the server use this of it. */
  lends(userId: string, deviceId: string, service: DeviceService): boolean {
    return this.info(userId, deviceId)?.services.includes(service) ?? false;
  }

  /** Whether it lends the address of the provider or connector with this id. */
  lendsAddress(userId: string, deviceId: string, id: string): boolean {
    const addresses = this.info(userId, deviceId)?.lending.http ?? [];
    return this.lends(userId, deviceId, "http") && addresses.some((address) => address.id === id);
  }

  /** Runs a runner in a folder of that computer; the channel carries its protocol. */
  async open(userId: string, deviceId: string, root: string): Promise<LineChannel> {
    return this.#connected(userId, deviceId).open({ root }, { timeoutMs: OPEN_TIMEOUT_MS });
  }

  /** Runs one of the device's services behind a channel. */
  async start(
    userId: string,
    deviceId: string,
    service: DeviceStart,
    options: StartOptions = {},
  ): Promise<LineChannel> {
    // Each kind of work is a service of the same name.
    const link = await this.#lending(userId, deviceId, service.kind);
    return link.open({ service }, { ...options, timeoutMs: START_TIMEOUT_MS[service.kind] });
  }

  /** The answer is as the device gave it: whoever asks has to check it. */
  async request(
    userId: string,
    deviceId: string,
    request: DeviceRequest,
    timeoutMs = REQUEST_TIMEOUT_MS,
  ): Promise<unknown> {
    const link = await this.#lending(userId, deviceId, REQUEST_SERVICE[request.op]);
    return link.request(request, timeoutMs);
  }

  close(userId: string, deviceId: string): void {
    this.#find(userId, deviceId)?.close();
  }

  /** Closes the links that were made with a sign-in which has ended. */
  closeSignedOut(isEnded: (signInId: string, userId: string) => boolean): void {
    for (const { signInId, userId, link } of [...this.#entries.values()]) {
      if (signInId !== undefined && isEnded(signInId, userId)) link.close();
    }
  }

  closeAll(): void {
    for (const { link } of [...this.#entries.values()]) link.close();
  }

  #find(userId: string, deviceId: string): DeviceLink | undefined {
    return this.#entries.get(keyOf(userId, deviceId))?.link;
  }

  #connected(userId: string, deviceId: string): DeviceLink {
    const link = this.#find(userId, deviceId);
    if (!link) throw new DeviceLinkError("offline", "The device is not connected.");
    return link;
  }

  async #lending(userId: string, deviceId: string, service: DeviceService): Promise<DeviceLink> {
    const link = this.#connected(userId, deviceId);
    await link.ready;
    if (this.#find(userId, deviceId) !== link) {
      throw new DeviceLinkError("offline", "The device disconnected.");
    }
    if (this.lends(userId, deviceId, service)) return link;
    throw new DeviceLinkError(
      "unsupported",
      "The desktop app on that computer is too old for this: update it, then try again.",
    );
  }
}

const keyOf = (userId: string, deviceId: string) => `${userId} ${deviceId}`;
