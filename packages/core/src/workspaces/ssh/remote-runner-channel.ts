import { type LineChannel, processChannel } from "../line-channel.ts";
import type { RemoteRunner } from "./bootstrap-runner.ts";
import { quote, type RemoteShell } from "./remote-shell.ts";

export interface RemoteRunnerOptions {
  readonly onLog?: ((line: string) => void) | undefined;
  /** For the runner. It stands in the command, which others on that host can see. */
  readonly env?: Readonly<Record<string, string>> | undefined;
}

/** Starts the runner that stands on another machine, for these folders there. */
export function remoteRunnerChannel(
  shell: RemoteShell,
  { runner, node }: Pick<RemoteRunner, "runner" | "node">,
  roots: readonly string[],
  { onLog, env = {} }: RemoteRunnerOptions = {},
): LineChannel {
  const command = [
    ...Object.entries(env).map(([name, value]) => `${name}=${quote(value)}`),
    quote(node),
    quote(runner),
    "--stdio",
    ...roots.flatMap((root) => ["--root", quote(root)]),
  ].join(" ");
  // Ends the line of a greeting, which would take the runner's first answer with it.
  return processChannel(shell.command, [...shell.args, `echo; ${command}`], {
    env: { ...process.env, ...shell.env },
    onLog,
  });
}
