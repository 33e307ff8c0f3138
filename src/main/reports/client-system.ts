/*
 * Builds the system part of a problem report from three sources: the system's tools, the browser's
 * graphics devices and its displays. The tools' answer is the base, and if it fails, the whole
 * call fails. Graphics and displays only add to it: a failure there counts as an empty list, and
 * graphics also has a time limit. Devices become report entries before they are compared by name
 * with the cards already known.
 */
import { after } from "@velmora/core/after";
import type { Clock } from "@velmora/core/clock";
import type { ReportDisplay, ReportGpu, ReportSystem } from "@velmora/protocol/report-diagnostics";
import type { Display, ListDisplays } from "../../runtime/displays.ts";
import type { GraphicsDevice, ListGraphicsDevices } from "../../runtime/graphics-devices.ts";

const GRAPHICS_MS = 3000;
const MOST_ENTRIES = 16;
const MOST_DEVICES = 8;

/** By the ids that the PCI register gives them. */
const VENDORS: Readonly<Record<number, string>> = {
  4318: "NVIDIA",
  4098: "AMD",
  4130: "AMD",
  32902: "Intel",
  4203: "Apple",
  20803: "Qualcomm",
  5045: "Arm",
  5140: "Microsoft",
};

export interface ClientSystemSources {
  /** What the system's own tools say. */
  readonly system: () => Promise<ReportSystem>;
  readonly graphics: ListGraphicsDevices;
  readonly displays: ListDisplays;
  /** The version of the browser that shows the windows. */
  readonly engineVersion: string;
  readonly clock: Pick<Clock, "sleep">;
}

/** This computer, as a problem report tells of it. */
export async function clientSystem(sources: ClientSystemSources): Promise<ReportSystem> {
  const { engineVersion } = sources;
  const system = await sources.system();
  const devices = await graphicsDevices(sources);
  const displays = await sources.displays().catch(() => []);
  const known = system.hardware.gpus ?? [];
  // Known cards come first, so the limit of 16 cuts the browser's devices before them.
  const gpus = [...known, ...devices.filter((gpu) => !isAmong(known, gpu))].slice(0, MOST_ENTRIES);
  // Spreading false adds nothing, so an empty list of cards or an empty engine version leaves its
  // field out.
  return {
    ...system,
    hardware: {
      ...system.hardware,
      ...(gpus.length > 0 && { gpus }),
      displays: displays.slice(0, MOST_ENTRIES).map(reportDisplay),
    },
    runtime: {
      ...system.runtime,
      ...(engineVersion && { chrome: engineVersion.slice(0, 40) }),
    },
  };
}

/** Browsers with a broken driver may never answer. */
async function graphicsDevices(sources: ClientSystemSources): Promise<ReportGpu[]> {
  const late = Promise.withResolvers<readonly GraphicsDevice[]>();
  // Resolves the race with an empty list after 3000 ms. A late answer from the browser is then
  // ignored.
  const stopWaiting = after(sources.clock, GRAPHICS_MS, () => late.resolve([]));
  const devices = await Promise.race([sources.graphics().catch(() => []), late.promise]);
  stopWaiting();
  // A device with neither a vendor number nor a name would tell nothing, so it goes before the
  // limit of 8 is applied.
  return devices
    .filter(({ vendorId, deviceName }) => vendorId > 0 || deviceName)
    .slice(0, MOST_DEVICES)
    .map(reportGpu);
}

function reportGpu(device: GraphicsDevice): ReportGpu {
  const { vendorId, deviceId, deviceName, driverVersion, isActive } = device;
  const vendor = device.vendorName || VENDORS[vendorId];
  // Pads to four hex digits: 0x1f becomes "001f", and NVIDIA's 0x2204 without a name reads "NVIDIA
  // 0x2204".
  const number = deviceId.toString(16).padStart(4, "0");
  const name = deviceName || `${vendor ?? "GPU"} 0x${number}`;
  return {
    name: `${name}${isActive ? " (draws Velmora)" : ""}`.slice(0, 200),
    ...(vendor && { vendor: vendor.slice(0, 80) }),
    ...(driverVersion && { driver: driverVersion.slice(0, 80) }),
    source: "desktop",
  };
}

/** Names differ in what they add in brackets. */
function isAmong(known: readonly ReportGpu[], { name }: ReportGpu): boolean {
  const words = name.toLowerCase();
  // "Radeon Pro (rev 2)" is cut to "radeon pro", which "amd radeon pro graphics" contains, so that
  // device counts as known.
  return known.some((gpu) => words.includes(gpu.name.toLowerCase().split(" (", 1)[0] ?? ""));
}

function reportDisplay({ bounds, scale, refreshHz, isPrimary }: Display): ReportDisplay {
  return {
    width: bounds.width,
    height: bounds.height,
    scale,
    ...(refreshHz && { refreshHz: Math.round(refreshHz) }),
    ...(isPrimary && { primary: true }),
  };
}
