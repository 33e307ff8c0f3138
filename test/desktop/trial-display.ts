/*
 * Starts a virtual X server with a window manager on it for the running test, and kills both when
 * that test finishes.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { onTestFinished } from "vitest";

/** A display that nobody sees, with a window manager; answers its name. */
export async function trialDisplay(): Promise<string> {
  const server = spawn(
    "Xvfb",
    ["-displayfd", "3", "-screen", "0", "1600x1000x24", "-nolisten", "tcp"],
    { stdio: ["ignore", "ignore", "ignore", "pipe"] },
  );
  // The server picks a free number itself and writes it to descriptor 3 once it is ready: "99\n"
  // becomes ":99".
  const [number] = await once(server.stdio[3] as NodeJS.ReadableStream, "data");
  const display = `:${String(number).trim()}`;
  const manager = spawn("openbox", { env: { ...process.env, DISPLAY: display }, stdio: "ignore" });
  onTestFinished(() => {
    manager.kill();
    server.kill();
  });
  return display;
}
