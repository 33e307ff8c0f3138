/*
 * Tests the parts of a problem report: the merged system data, the scaled picture of a window and
 * the limits on log lines. The fixtures for the system, a device and the sources are shared, and
 * tests spread them to change single fields. Time comes from a held clock, so the graphics time
 * limit passes without real waiting.
 */
import { HeldClock } from "@velmora/core/scripted-clock";
import type { ReportSystem } from "@velmora/protocol/report-diagnostics";
import { expect, test } from "vitest";
import { capturedPicture } from "./captured-picture.ts";
import { type ClientSystemSources, clientSystem } from "./client-system.ts";
import { DiagnosticsRequest } from "./desktop-diagnostics.ts";

const system: ReportSystem = {
  os: { platform: "linux" },
  hardware: { gpus: [{ name: "Radeon Pro (rev 2)", source: "lspci" }] },
  runtime: { node: "24" },
};
/**
 * 0x10de is 4318, the key of NVIDIA in the vendor table. With both names empty, the report has to
 * make one up from the numbers.
 */
const device = {
  vendorId: 0x10de,
  deviceId: 0x2204,
  vendorName: "",
  deviceName: "",
  driverVersion: "",
  isActive: false,
};
const sources: ClientSystemSources = {
  system: async () => system,
  // The first device is new, the second matches the known Radeon once brackets are cut, and the
  // third has neither vendor nor name. Only the first is added.
  graphics: async () => [
    { ...device, isActive: true, driverVersion: "550" },
    { ...device, deviceName: "AMD RADEON PRO graphics" },
    { ...device, vendorId: 0 },
  ],
  displays: async () => [
    {
      id: "1",
      name: "DP-1",
      bounds: { x: 0, y: 0, width: 2560, height: 1440 },
      scale: 2,
      refreshHz: 59.94,
      isPrimary: true,
    },
  ],
  engineVersion: "156.0",
  clock: new HeldClock(),
};

test("a report tells each graphics card once, and what shows the windows", async () => {
  expect(await clientSystem(sources)).toEqual({
    os: { platform: "linux" },
    hardware: {
      gpus: [
        { name: "Radeon Pro (rev 2)", source: "lspci" },
        {
          name: "NVIDIA 0x2204 (draws Velmora)",
          vendor: "NVIDIA",
          driver: "550",
          source: "desktop",
        },
      ],
      displays: [{ width: 2560, height: 1440, scale: 2, refreshHz: 60, primary: true }],
    },
    runtime: { node: "24", chrome: "156.0" },
  });
});

test("a report doesn't wait for a browser that never answers", async () => {
  const clock = new HeldClock();
  const graphics = () => {
    // The timer is already set when graphics is called, so passing 3000 ms in a microtask reaches
    // it and ends the wait.
    queueMicrotask(() => clock.pass(3000));
    return new Promise<never>(() => {});
  };
  const { hardware } = await clientSystem({ ...sources, clock, graphics });
  expect(hardware.gpus).toEqual(system.hardware.gpus);
});

// 5120 pixels are scaled by 2560 / 5120 = 0.5, while 1280 keeps scale 1, as pictures are never
// enlarged.
test.each([
  [5120, 2880, 2560, 1440],
  [1280, 800, 1280, 800],
])("a window of %i × %i gives a picture of %i × %i", async (width, height, ...size) => {
  const png = async (scale: number) => `at ${scale}`;
  expect(await capturedPicture({ width, height, png })).toEqual({
    mime: "image/png",
    dataBase64: `at ${size[0] / width}`,
    width: size[0],
    height: size[1],
  });
});

test("diagnostics have a hundred lines of the log unless told otherwise", () => {
  expect(DiagnosticsRequest.parse(undefined)).toEqual({ lines: 100 });
  expect([0, 501].some((lines) => DiagnosticsRequest.safeParse({ lines }).success)).toBe(false);
});
