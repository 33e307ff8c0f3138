import { HomeScan } from "@velmora/protocol/device-request";
import type { DeviceLinks } from "../workspaces/devices/device-links.ts";
import type { HomeView } from "./home-view.ts";
import { scannedHome } from "./scanned-home.ts";

const SCAN_TIMEOUT_MS = 60_000;

export interface DeviceHomesDeps {
  readonly links: Pick<DeviceLinks, "ready" | "request">;
  /** What the person calls the device. */
  readonly deviceName: (userId: string, deviceId: string) => string;
}

type Scan = Promise<HomeScan | null>;

/** What people keep for agents in the home folders of their devices, as it was last read. */
export class DeviceHomes {
  readonly #deps: DeviceHomesDeps;
  /** By person and device. A scan is kept until the device tells that something changed. */
  readonly #scans = new Map<string, Map<string, Scan>>();

  constructor(deps: DeviceHomesDeps) {
    this.#deps = deps;
  }

  /** Null when the device isn't there, or doesn't lend its home folder. */
  async get(userId: string, deviceId: string, sameMachine: boolean): Promise<HomeView | null> {
    const { links, deviceName } = this.#deps;
    const device = await links.ready(userId, deviceId);
    if (!device?.services.includes("home") || !device.lending.home) return null;
    const scan = await this.#scan(userId, deviceId);
    if (!scan) return null;
    return scannedHome(scan, {
      sameMachine,
      device: { id: deviceId, name: deviceName(userId, deviceId) },
      read: async (path) => {
        const text = await links.request(userId, deviceId, { op: "home.read", path });
        return typeof text === "string" ? text : null;
      },
    });
  }

  /** Has it read anew: of one device, or of all that the person has. */
  forget(userId: string, deviceId?: string): void {
    if (deviceId === undefined) this.#scans.delete(userId);
    else this.#scans.get(userId)?.delete(deviceId);
  }

  #scan(userId: string, deviceId: string): Scan {
    const scans = this.#scans.get(userId) ?? new Map<string, Scan>();
    this.#scans.set(userId, scans);
    const known = scans.get(deviceId);
    if (known) return known;
    const scan: Scan = this.#ask(userId, deviceId).catch(() => {
      // Asked again next time, unless a newer scan has begun.
      if (scans.get(deviceId) === scan) scans.delete(deviceId);
      return null;
    });
    scans.set(deviceId, scan);
    return scan;
  }

  async #ask(userId: string, deviceId: string): Promise<HomeScan> {
    const request = { op: "home.scan" } as const;
    return HomeScan.parse(
      await this.#deps.links.request(userId, deviceId, request, SCAN_TIMEOUT_MS),
    );
  }
}
