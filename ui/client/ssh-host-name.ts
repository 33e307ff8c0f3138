/*
 * Finds the first connection whose host matches exactly and gives its name, else the host itself,
 * else a fixed label.
 */
import type { SshConnectionView } from "@velmora/protocol/ssh";

/** What the person calls the host. */
export function sshHostName(
  connections: readonly Pick<SshConnectionView, "host" | "name">[],
  host: string | null | undefined,
): string {
  return connections.find((connection) => connection.host === host)?.name ?? host ?? "SSH host";
}
