import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { copyFile, mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { promisify } from "node:util";
import type { RemoteShell } from "../ssh/remote-shell.ts";
import { SandboxAccounts, sandboxSlots } from "./sandbox-accounts.ts";

/** The host of the folders in the container, whatever its name in the network is. */
export const SANDBOX_HOST = "sandbox";

/** Where the container keeps the homes of its users for accounts, and the folders of their chats. */
const HOMES = "/home/sandbox/u/";
const CHATS = "/home/sandbox/chats";

type Environment = Readonly<Record<string, string | undefined>>;

/** The way into a server's sandbox container, as each account's own user; null when it has none. */
export function sandboxShell(
  env: Environment,
  dataDir: string,
): ((accountId: string) => Promise<RemoteShell>) | null {
  const { VELMORA_SANDBOX_HOST: host, VELMORA_SANDBOX_PORT: port } = env;
  if (!host) return null;
  const folder = join(dataDir, "sandbox");
  const key = join(folder, "id_ed25519");
  const sharedUser = env.VELMORA_SANDBOX_USER?.trim();
  let prepared: Promise<void> | null = null;
  let accounts: SandboxAccounts | null = null;

  return async (accountId) => {
    prepared ??= prepareKey(key, env.VELMORA_SANDBOX_KEYS).catch((error: unknown) => {
      prepared = null;
      throw error;
    });
    await prepared;
    accounts ??= sharedUser ? null : accountsOf(env, folder);
    const user = accounts ? await accounts.userFor(accountId) : sharedUser;
    return {
      command: env.VELMORA_SSH || "ssh",
      args: [
        ...["-i", key],
        ...SSH_OPTIONS.flatMap((option) => ["-o", option]),
        ...["-p", port || "2222"],
        `${user}@${host}`,
      ],
      label: "the sandbox",
    };
  };
}

/**
 * The container checks this server's key. Its own is made anew with each container, and is reached
 * over a network that only the two share.
 */
const SSH_OPTIONS = [
  "IdentitiesOnly=yes",
  "BatchMode=yes",
  "StrictHostKeyChecking=no",
  "UserKnownHostsFile=/dev/null",
  "LogLevel=ERROR",
  "ConnectTimeout=10",
  "ServerAliveInterval=10",
];

/** Where an account's chats get their folders, and where a runner can start to make one. */
export function sandboxChats(
  accountId: string,
  home: string,
): { readonly dir: string; readonly from: string } {
  if (home.startsWith(HOMES)) {
    // The container has made that folder, which only the account's own user can enter.
    const dir = `${CHATS}/${accountId}`;
    return { dir, from: dir };
  }
  return { dir: `${home}/chats/${accountId}`, from: home };
}

/** Adds what to do about a login that was refused. */
export function sandboxHint(message: string): string {
  if (!/permission denied|publickey/i.test(message)) return message;
  return `${message} (If the sandbox container was not updated with the server, update both: docker compose pull && docker compose up -d. Otherwise see docker compose logs sandbox.)`;
}

async function prepareKey(key: string, sharedFile: string | undefined): Promise<void> {
  await mkdir(dirname(key), { recursive: true, mode: 0o700 });
  if (!existsSync(key)) {
    const comment = ["-C", "velmora-server"];
    const args = ["-q", "-t", "ed25519", "-N", "", ...comment, "-f", key];
    await promisify(execFile)("ssh-keygen", args);
  }
  if (!sharedFile) return;
  await mkdir(dirname(sharedFile), { recursive: true });
  await copyFile(`${key}.pub`, sharedFile);
}

function accountsOf(env: Environment, folder: string): SandboxAccounts {
  const { VELMORA_SANDBOX_KEYS: keys, VELMORA_SANDBOX_SLOTS: slots } = env;
  return new SandboxAccounts({
    slotFile: join(folder, "slots.json"),
    accountsDir: keys ? join(dirname(keys), "accounts") : null,
    slots: sandboxSlots(slots),
  });
}
