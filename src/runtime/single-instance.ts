import { once } from "node:events";
import { rmSync } from "node:fs";
import { createConnection, createServer } from "node:net";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { z } from "zod";
import { holdFolder } from "../hold-folder.ts";

const Arguments = z.array(z.string());

const PATIENCE_MS = 10_000;
const LONGEST_MESSAGE = 1024 * 1024;

/**
 * Makes this the one copy of the app that runs with the folder, or tells the one that does what it
 * was started with. `opened` hears of every later start. False: this copy should end.
 */
export async function becomeOnlyInstance(
  folder: string,
  args: readonly string[],
  opened: (args: readonly string[]) => void,
): Promise<boolean> {
  const address =
    process.platform === "win32"
      ? `\\\\.\\pipe\\${folder.replaceAll(/[\\/:]/g, "-")}`
      : join(folder, "opened.sock");
  if (!holdFolder(folder)) {
    await tellRunning(address, args);
    return false;
  }
  // Left behind by a copy that was killed.
  if (process.platform !== "win32") rmSync(address, { force: true });
  const server = createServer((socket) => {
    let text = "";
    socket.setEncoding("utf8");
    socket.on("data", (piece) => {
      text += piece;
      if (text.length > LONGEST_MESSAGE) socket.destroy();
    });
    socket.on("error", () => {});
    socket.on("end", () => {
      try {
        opened(Arguments.parse(JSON.parse(text)));
      } catch {
        // Nothing that a second start would send.
      }
    });
  });
  server.on("error", (error) => console.warn("A second start won’t reach this one:", error));
  server.listen(address).unref();
  return true;
}

/** The first copy may have started a moment ago, and not listen yet. */
async function tellRunning(address: string, args: readonly string[]): Promise<void> {
  const end = Date.now() + PATIENCE_MS;
  while (Date.now() < end) {
    const socket = createConnection(address);
    try {
      await once(socket, "connect");
      socket.end(JSON.stringify(args));
      await once(socket, "close");
      return;
    } catch {
      socket.destroy();
      await sleep(100);
    }
  }
}
