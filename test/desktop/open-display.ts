import { spawn } from "node:child_process";
import { once } from "node:events";

export interface TrialDisplay {
  /** As programs find it in `DISPLAY`. */
  readonly name: string;
  close(): void;
}

/** A display that nobody sees, with a window manager. */
export async function openDisplay(): Promise<TrialDisplay> {
  const size = ["-screen", "0", "1600x1000x24"];
  const server = spawn("Xvfb", ["-displayfd", "3", ...size, "-nolisten", "tcp"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  const [number] = await once(server.stdio[3] as NodeJS.ReadableStream, "data");
  const name = `:${String(number).trim()}`;
  const manager = spawn("openbox", { env: { ...process.env, DISPLAY: name }, stdio: "ignore" });
  return {
    name,
    close: () => {
      manager.kill();
      server.kill();
    },
  };
}
