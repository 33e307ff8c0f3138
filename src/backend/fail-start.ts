import { once } from "node:events";
import type { Port } from "@velmora/protocol/channel";
import type { FromBackend } from "@velmora/protocol/shell-messages";

/** Ends the process once its shell knows why it can't start. */
export async function failStart(shell: Port, message: string): Promise<never> {
  console.error(message);
  shell.post({ kind: "failed", message } satisfies FromBackend);
  if (process.connected) {
    // Only after everything was sent.
    const sent = once(process, "disconnect");
    process.disconnect();
    await sent;
  }
  process.exit(1);
}
