/** What ssh's standard error means, in sentences for people. */
import type { SshConnection } from "@velmora/protocol/ssh";

type Named = Pick<SshConnection, "name" | "host" | "port">;

/**
 * The second phrase also appears when an unknown key was merely not accepted yet, so sign-in looks
 * for an open host key question before it relies on this.
 */
export const isKeyRefused = (stderr: string): boolean =>
  /REMOTE HOST IDENTIFICATION HAS CHANGED|Host key verification failed/.test(stderr);

export function changedKeyMessage({ name, host, port }: Named, stderr: string): string {
  // The sentence's full stop is left off: "SHA256:new." gives "SHA256:new".
  const key = /fingerprint for the \S+ key sent by the remote host is\s+(\S+?)\.?(?:\s|$)/.exec(
    stderr,
  )?.[1];
  const known = knownName(host, port, stderr);
  const now = key ? ` (it is now ${key})` : "";
  return `${name}'s host key changed since it was last trusted${now}. That can be a reinstalled server, or someone in between. If you know why, remove the old key with \`ssh-keygen -R ${known}\` and connect again.`;
}

/** As ssh notes the host down, which may have another name in its configuration. */
function knownName(host: string, port: number | null, stderr: string): string {
  const said = /^Host key for ([\w.:[\]-]+) has changed/im.exec(stderr)?.[1];
  const address = host.replace(/^.*@/, "");
  // Otherwise "ada@build" gives "build" on port 22 or none, and "[build]:2222" on port 2222.
  const name = said ?? (port === null || port === 22 ? address : `[${address}]:${port}`);
  // Unquoted square brackets would be a pattern to the shell that the command is pasted into.
  return name.startsWith("[") ? `"${name}"` : name;
}

export function failureMessage({ name }: Named, stderr: string, code: number | null): string {
  // Only the last two lines are kept, where ssh puts its reason for giving up.
  const text = stderr
    .trim()
    .split(/\r?\n/)
    .filter((line) => !line.startsWith("Warning: Permanently added"))
    .slice(-2)
    .join(" ");
  if (/Permission denied/i.test(text)) {
    return `${name} refused the sign-in (${text}). Check the user name, the key or the password.`;
  }
  if (/Could not resolve hostname|Connection refused|timed out|No route to host/i.test(text)) {
    return `Can't reach ${name}: ${text}`;
  }
  // Without any text, the exit code is all there is to tell; null becomes "none".
  return text || `Connecting to ${name} failed (exit ${code ?? "none"}).`;
}
