/*
 * Connects the shell's channel to a running backend. Each parsed message goes either to the ending
 * or to `handle`, which settles waiting requests, attaches windows, reads stored files or passes
 * on computer events. The ending can be started by a message, by the closed channel or by the
 * caller through the returned function, and they share one flag.
 */
import type { Backend } from "@velmora/core/backend/create-backend";
import type { Channel, Port } from "@velmora/protocol/channel";
import { channelTransport } from "@velmora/protocol/rpc/channel-transport";
import { type FromBackend, FromShell } from "@velmora/protocol/shell-messages";
import { DESKTOP_USER_AGENT } from "../desktop-user-agent.ts";
import type { ComputerEvents } from "./desktop-platform.ts";
import { readBlob } from "./read-blob.ts";
import type { ShellRequests } from "./shell-requests.ts";

export interface ShellServices {
  readonly backend: Backend;
  readonly requests: ShellRequests;
  readonly computerEvents: ComputerEvents;
  /** Ends the process. */
  readonly exit: () => void;
}

const LONGEST_END_MS = 10_000;

/**
 * Does what the desktop shell asks for, from now on. What it says to others is ignored.
 * Returns the function that ends the backend in order, and with it the process.
 */
export function serveShell(shell: Channel, services: ShellServices): () => void {
  let isEnding = false;
  const end = () => {
    // A shutdown message is often followed by the channel closing, and signals may come on top;
    // the backend is disposed of once.
    if (isEnding) return;
    isEnding = true;
    // Whatever hangs then, the process must not stay behind.
    setTimeout(services.exit, LONGEST_END_MS);
    // `finally` exits after a failed disposal too. Whichever comes first, this or the timer, ends
    // the process.
    services.backend.dispose({ exiting: true }).finally(services.exit);
  };
  shell.onMessage((received, port) => {
    const { data: message } = FromShell.safeParse(received);
    if (message?.kind === "shutdown") end();
    else if (message) handle(message, port, shell, services);
  });
  // Without its shell nobody can reach or end the backend.
  shell.onClose(end);
  return end;
}

/**
 * Shutdown is left out because `serveShell` deals with it itself, where the ending flag lives.
 */
type Handled = Exclude<FromShell, { kind: "shutdown" }>;

function handle(
  message: Handled,
  port: Port | null,
  shell: Channel,
  { backend, requests, computerEvents }: ShellServices,
): void {
  switch (message.kind) {
    case "res":
      requests.answered(message);
      return;
    case "connect":
      // Without a port there is nothing to talk over, so such a message has no effect.
      if (port) connectWindow(backend, port, message.token);
      return;
    case "blob":
      void answerBlob(message, shell, backend);
      return;
    case "computerEvent":
      computerEvents.tell(message);
      return;
    case "removeScreenLock":
      // No answer goes back for this. The catch keeps a failure from becoming an unhandled
      // rejection, which ends a Node process by default.
      backend.removeScreenLock().catch((error: Error) => {
        console.error(`Removing the screen lock failed: ${error.message}`);
      });
  }
}

function connectWindow(backend: Backend, port: Port, token: string | undefined): void {
  const disconnect = backend.connect(channelTransport(port), {
    client: { clientKind: "desktop", userAgent: DESKTOP_USER_AGENT },
    token,
  });
  // A window that goes away closes its port, and that ends its connection in the backend.
  port.onClose(disconnect);
}

async function answerBlob(
  { id, sha256, range }: Extract<FromShell, { kind: "blob" }>,
  shell: Port,
  backend: Backend,
): Promise<void> {
  const answer = (message: FromBackend) => shell.post(message);
  try {
    const part = await readBlob(backend, sha256, range);
    answer(part ? { kind: "blob", id, found: true, ...part } : { kind: "blob", id, found: false });
  } catch (error) {
    console.error("Reading a stored file failed", error);
    // An error is answered under the same id as well, and looks to the shell like a file that
    // isn't stored.
    answer({ kind: "blob", id, found: false });
  }
}
