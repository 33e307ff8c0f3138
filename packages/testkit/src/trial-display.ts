import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import type { Readable } from "node:stream";
import { setTimeout as sleep } from "node:timers/promises";

/** Whether this machine has what such a display needs. */
export const hasTrialDisplay = ["Xvfb", "openbox", "wmctrl", "xdotool", "zenity"].every(
  (program) => spawnSync("which", [program]).status === 0,
);

export interface TrialDisplay {
  /** For the environment of what should show there. */
  readonly DISPLAY: string;
  close(): void;
}

/** A screen that nobody sees, with a window manager. */
export async function openTrialDisplay(size = "1280x800"): Promise<TrialDisplay> {
  const args = ["-displayfd", "3", "-screen", "0", `${size}x24`, "-nolisten", "tcp", "-noreset"];
  const server = spawn("Xvfb", args, { stdio: ["ignore", "ignore", "ignore", "pipe"] });
  const [number] = await once(server.stdio[3] as Readable, "data");
  const DISPLAY = `:${String(number).trim()}`;
  const env = { ...process.env, DISPLAY };
  const manager = spawn("openbox", { env, stdio: "ignore" });
  const close = () => {
    manager.kill();
    server.kill();
  };
  // It is there once it has written down who manages the windows.
  for (let tries = 0; tries < 100; tries += 1) {
    const found = spawn("wmctrl", ["-m"], { env, stdio: "ignore" });
    const [code] = await once(found, "exit");
    if (code === 0) return { DISPLAY, close };
    await sleep(100);
  }
  close();
  throw new Error("The window manager doesn’t start.");
}
