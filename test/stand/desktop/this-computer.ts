import type { DeviceInfo } from "@velmora/protocol/device-link";

/** Where the desktop app of the stand runs. */
export const THIS_COMPUTER: DeviceInfo = {
  id: "5f0c1d0e-7b1c-4f43-9d3e-0c5a2b6f7a11",
  name: "Ada’s laptop",
  platform: "linux",
};
