/*
 * Finds the way to a connector for one person. A program goes to the first of their devices whose
 * lent fingerprint matches the current configuration. An address is fetched from here if its host
 * passes the public check, and otherwise through a device that lends it. Finding no way is an
 * error that tells the person what to do, so `way` either resolves to something usable or throws.
 * Two maps remember the carrying device: one for the present, one for explaining later that it is
 * offline.
 */
import type { HttpFetch } from "../../http/follow-redirects.ts";
import { deviceFetch } from "../../workspaces/devices/device-fetch.ts";
import type { DeviceLinks } from "../../workspaces/devices/device-links.ts";
import { connectorFingerprint } from "../connector-fingerprint.ts";
import { guardedFetch, type PublicHost } from "../guarded-fetch.ts";
import type { Errand, Way } from "../server-dialer.ts";

const ALLOW_HINT = "allow it in Customize › Connectors in the Velmora desktop app there";

export interface PersonalReachDeps {
  readonly links: Pick<DeviceLinks, "devices" | "info" | "lends" | "lendsAddress" | "start">;
  readonly deviceName: (userId: string, deviceId: string) => string;
  readonly fetch: HttpFetch;
  readonly publicHost: PublicHost;
}

/**
 * The ways to one person's connectors: programs and private addresses through the computers that
 * the person lends, and only what is public from here.
 */
export class PersonalReach {
  readonly #userId: string;
  readonly #deps: PersonalReachDeps;
  /** The id of a connector by its name; undefined once it is gone. */
  readonly #idOf: (name: string) => string | undefined;
  /** The device that each connector uses now, by the connector's name. */
  readonly #runsOn = new Map<string, string>();
  /** The device that carried each connector last, by the connector's id. */
  readonly #lastOn = new Map<string, string>();

  constructor(userId: string, deps: PersonalReachDeps, idOf: (name: string) => string | undefined) {
    this.#userId = userId;
    this.#deps = deps;
    this.#idOf = idOf;
  }

  /** What the person calls the device that the connector uses. */
  deviceOf(name: string): string | undefined {
    const deviceId = this.#runsOn.get(name);
    return deviceId && this.#nameOf(deviceId);
  }

  async way(errand: Errand): Promise<Way> {
    const id = this.#idOf(errand.name);
    if (id === undefined) throw new Error("This connector was removed.");
    // Forgotten before the search, so after a failed attempt or a public address `deviceOf` gives
    // undefined and not an earlier device. The record by id stays, since the offline messages need
    // it.
    this.#runsOn.delete(errand.name);
    return errand.config.type === "stdio" ? this.#program(id, errand) : this.#address(id, errand);
  }

  async #program(id: string, { name, config, resolved, log, signal }: Errand): Promise<Way> {
    const { command = "", args } = config;
    // Takes the command and arguments with their references unfilled, and of the variables just
    // the names. A new value for a variable therefore asks for no new consent, while another
    // argument does.
    const fingerprint = connectorFingerprint(command, args, Object.keys(resolved.env));
    let outdated: string | undefined;
    for (const deviceId of this.#devices) {
      const lent = this.#lentProgram(deviceId, id);
      if (lent === fingerprint) {
        const { env } = resolved;
        const service = { kind: "mcp", connectorId: id, command, args, env } as const;
        const { links } = this.#deps;
        const { LineTransport } = await import("../line-transport.ts");
        const options = { onLog: log, signal };
        // A failed start ends the search with its error: no further device is tried, and nothing
        // is recorded.
        const channel = await links.start(this.#userId, deviceId, service, options);
        this.#carriedBy(deviceId, id, name);
        return { transport: new LineTransport(channel) };
      }
      // An outdated consent doesn't end the search. With an old fingerprint on device A and the
      // current one on B, the program starts on B; the error below comes only if no device
      // matches.
      if (lent !== undefined) outdated = deviceId;
    }

    if (outdated !== undefined) {
      const device = this.#nameOf(outdated);
      throw new Error(`It changed since you allowed it on ${device}: ${ALLOW_HINT} again.`);
    }
    const away = this.#awayDevice(id);
    if (away !== undefined) throw new Error(`Offline on ${away}: it runs there.`);
    throw new Error(`It runs a program on your computer: ${ALLOW_HINT}.`);
  }

  async #address(id: string, { name, resolved }: Errand): Promise<Way> {
    const { host, hostname } = new URL(resolved.url);
    const { links, fetch, publicHost } = this.#deps;
    // Any rejection counts as not public, whatever its cause, so the address is then looked for on
    // the devices.
    const isPublic = await publicHost(hostname).then(
      () => true,
      () => false,
    );
    if (isPublic) return { fetch: guardedFetch(fetch, publicHost) };
    const deviceId = this.#devices.find((each) => links.lendsAddress(this.#userId, each, id));
    if (deviceId !== undefined) {
      this.#carriedBy(deviceId, id, name);
      return { fetch: deviceFetch(links, this.#userId, deviceId, id) };
    }

    const away = this.#awayDevice(id);
    if (away !== undefined) throw new Error(`Offline on ${away}: ${host} is reached through it.`);
    throw new Error(
      `${host} is on your computer or its network, which the server can't reach: ${ALLOW_HINT}.`,
    );
  }

  get #devices(): readonly string[] {
    return this.#deps.links.devices(this.#userId);
  }

  /** What the person agreed to run there. */
  #lentProgram(deviceId: string, id: string): string | undefined {
    const { links } = this.#deps;
    // A device that doesn't lend programs at all counts like one that never allowed this
    // connector, even if it still lists a fingerprint.
    if (!links.lends(this.#userId, deviceId, "mcp")) return undefined;
    const lent = links.info(this.#userId, deviceId)?.lending.connectors;
    return lent?.find((connector) => connector.id === id)?.fingerprint;
  }

  #carriedBy(deviceId: string, id: string, name: string): void {
    this.#runsOn.set(name, deviceId);
    this.#lastOn.set(id, deviceId);
  }

  /** The device that carried the connector last, if it isn't there now. */
  #awayDevice(id: string): string | undefined {
    const deviceId = this.#lastOn.get(id);
    // A device that is present but no longer lends the connector isn't away: the caller then asks
    // to allow it instead.
    const isAway = deviceId !== undefined && !this.#devices.includes(deviceId);
    return isAway ? this.#nameOf(deviceId) : undefined;
  }

  #nameOf(deviceId: string): string {
    return this.#deps.deviceName(this.#userId, deviceId);
  }
}
