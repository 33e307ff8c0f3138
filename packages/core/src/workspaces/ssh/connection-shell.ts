import { homedir } from "node:os";
import { join } from "node:path";
import type { DeviceSshConnection, SshAnswers } from "@velmora/protocol/device-start";
import { askpassEnv } from "./askpass.ts";
import { type RemoteShell, sshShell } from "./remote-shell.ts";

/** The arguments by which ssh finds the host. */
export function target({ host, port, keyPath }: DeviceSshConnection): string[] {
  const key = keyPath?.replace(/^~\//, () => `${homedir()}/`);
  return [...(port ? ["-p", String(port)] : []), ...(key ? ["-i", key] : []), host];
}

/** For a host that lets this computer in without a question. */
export function plainShell(ssh: string, connection: DeviceSshConnection): RemoteShell {
  const { args, ...shell } = sshShell(ssh, connection.host);
  return {
    ...shell,
    args: [...args.slice(0, -1), ...target(connection)],
    label: connection.name,
  };
}

/** For a host that let the person in with these answers; its key is known to ssh by now. */
export function throughShell(
  ssh: string,
  folder: string,
  script: string | null,
  connection: DeviceSshConnection,
  answers: SshAnswers,
): RemoteShell {
  const shell = plainShell(ssh, connection);
  if (!script || (!answers.password && !answers.hosts?.length)) return shell;
  const args = shell.args.map((arg) => (arg === "BatchMode=yes" ? "BatchMode=no" : arg));
  const log = join(folder, "askpass-runtime.log");
  return { ...shell, args, env: askpassEnv(script, log, { ...answers, trust: false }) };
}
