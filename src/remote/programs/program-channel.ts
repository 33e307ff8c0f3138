import { deserializeMessage, type JSONRPCMessage } from "@modelcontextprotocol/client";
import { StdioClientTransport } from "@modelcontextprotocol/client/stdio";
import { LineSplitter } from "@velmora/core/line-splitter";
import type { LineChannel } from "@velmora/core/workspaces/line-channel";
import { lineChannel } from "../line-emitter.ts";

export interface ConnectorProgram {
  readonly command: string;
  readonly args: readonly string[];
  /** Added to the few variables that every program needs. */
  readonly env: Readonly<Record<string, string>>;
  readonly cwd: string;
}

/** Those that run, by their process ids. */
const programs = new Set<number>();

// Some don't end with their input, and this process waits for nobody when it ends itself.
process.on("exit", () => {
  for (const id of programs) {
    try {
      process.kill(id);
    } catch {
      // It has already gone.
    }
  }
});

/** Starts a tool server and carries its messages. `log` gets what it writes to its error output. */
export async function programChannel(
  { command, args, env, cwd }: ConnectorProgram,
  log: (line: string) => void,
): Promise<LineChannel> {
  const transport = new StdioClientTransport({
    command,
    args: [...args],
    env: { ...env },
    cwd,
    stderr: "pipe",
  });
  const channel = lineChannel<JSONRPCMessage>(
    () => void transport.close().catch(() => {}),
    (line) => {
      const message = messageIn(line);
      // A program that has ended takes nothing; the channel's end tells that.
      if (message) transport.send(message).catch(() => {});
    },
  );
  const decoder = new TextDecoder();
  const errors = new LineSplitter(log);
  transport.stderr?.on("data", (bytes: Uint8Array) =>
    errors.push(decoder.decode(bytes, { stream: true })),
  );
  transport.stderr?.on("end", () => errors.end());
  transport.onerror = (error) => log(error.message);
  transport.onmessage = channel.emit;
  let id: number | null = null;
  transport.onclose = () => {
    if (id !== null) programs.delete(id);
    channel.end();
  };
  await transport.start();
  id = transport.pid;
  if (id !== null) programs.add(id);
  return channel;
}

function messageIn(line: string): JSONRPCMessage | null {
  try {
    return deserializeMessage(line);
  } catch {
    return null;
  }
}
