import type { HttpFetch } from "@velmora/core/http/follow-redirects";
import type { LineChannel } from "@velmora/core/workspaces/line-channel";
import type { DeviceLending } from "@velmora/protocol/device-lending";
import type { DeviceStart } from "@velmora/protocol/device-start";
import { Refusal } from "../refusal.ts";
import { lentRequest } from "./lent-request.ts";
import { type LentSocket, lentSocket } from "./lent-socket.ts";
import { withinAddress, withinSocketAddress } from "./within-address.ts";

const MAX_SOCKETS_PER_ADDRESS = 8;

/** What the server may set on a socket: enough to sign in, and nothing that tells a false origin. */
const SOCKET_HEADERS: readonly string[] = ["authorization", "x-api-key", "api-key"];

type Start<Kind extends DeviceStart["kind"]> = Extract<DeviceStart, { kind: Kind }>;

export interface LentAddressesDeps {
  readonly deviceName: string;
  readonly lending: () => Promise<DeviceLending>;
  readonly fetch: HttpFetch;
}

/** Reaches for the server what only this computer reaches: at the lent addresses, and nowhere else. */
export class LentAddresses {
  readonly #deps: LentAddressesDeps;
  /** The open ones, by the lent address's id. */
  readonly #sockets = new Map<string, Set<LentSocket>>();

  constructor(deps: LentAddressesDeps) {
    this.#deps = deps;
  }

  async http(start: Start<"http">): Promise<LineChannel> {
    if (!(await this.isLent(start))) throw this.#notLent();
    return lentRequest(start, this.#deps.fetch);
  }

  async ws(start: Start<"ws">): Promise<LineChannel> {
    const { deviceName } = this.#deps;
    const { target, url, headers } = start;
    if (!(await this.isLent(start))) throw this.#notLent();
    const forbidden = Object.entries(headers).find(
      ([name, value]) => !SOCKET_HEADERS.includes(name.toLowerCase()) || /[\r\n\0]/.test(value),
    );
    if (forbidden) {
      const [name] = forbidden;
      const message = `${deviceName} doesn't let a server set ${name} on a connection.`;
      throw new Refusal("refused", message);
    }
    const open = this.#sockets.get(target) ?? new Set();
    if (open.size >= MAX_SOCKETS_PER_ADDRESS) {
      const message = `${deviceName} already has ${MAX_SOCKETS_PER_ADDRESS} connections open to that address.`;
      throw new Refusal("refused", message);
    }
    const socket = lentSocket({
      url: new URL(url).href,
      headers,
      isLent: () => this.isLent(start),
      onEnd: () => {
        open.delete(socket);
        if (open.size === 0 && this.#sockets.get(target) === open) this.#sockets.delete(target);
      },
    });
    this.#sockets.set(target, open.add(socket));
    return socket.channel;
  }

  /** Ends the sockets whose address was taken back. */
  async recheck(): Promise<void> {
    const open = [...this.#sockets.values()].flatMap((sockets) => [...sockets]);
    await Promise.all(open.map((socket) => socket.recheck()));
  }

  async isLent({ kind, target, url }: Start<"http"> | Start<"ws">): Promise<boolean> {
    const { http } = await this.#deps.lending();
    const address = http.find(({ id }) => id === target);
    const isWithin = kind === "ws" ? withinSocketAddress : withinAddress;
    return address !== undefined && isWithin(url, address.baseUrl);
  }

  #notLent(): Refusal {
    return new Refusal("refused", `${this.#deps.deviceName} doesn't lend that address.`);
  }
}
