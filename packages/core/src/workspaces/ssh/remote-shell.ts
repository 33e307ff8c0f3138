/** A local program that runs one command on another machine, such as `ssh` with its host. */
export interface RemoteShell {
  readonly command: string;
  /** The remote command follows as one last argument. */
  readonly args: readonly string[];
  /** The machine's name in messages. */
  readonly label: string;
  /** Added to this process's own environment; the place for secrets, which others could see in `args`. */
  readonly env?: Readonly<Record<string, string>>;
  /** How long one short command may take. */
  readonly timeoutMs?: number;
}

/** One that never asks anything, and soon gives up on a host that doesn't answer. */
export function sshShell(ssh: string, host: string): RemoteShell {
  const options = [
    "BatchMode=yes",
    "ConnectTimeout=10",
    "ServerAliveInterval=10",
    "ServerAliveCountMax=2",
  ];
  return {
    command: ssh,
    args: [...options.flatMap((option) => ["-o", option]), host],
    label: host,
  };
}

/** The text as one word of a POSIX shell. */
export const quote = (text: string): string => `'${text.replaceAll("'", "'\\''")}'`;
