import { randomUUID } from "node:crypto";
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { replaceFile } from "@velmora/core/fs/replace-file";
import { parseJson } from "@velmora/core/loose-values";
import type { Connection } from "@velmora/protocol/connection";
import { DeviceInfo } from "@velmora/protocol/device-link";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { UpdateChannel } from "@velmora/protocol/server-updates";
import { z } from "zod";
import { parseConnection } from "../../remote/choice/parse-connection.ts";
import { trustedFolders } from "../../remote/trusted-folders.ts";
import type { RunProgram } from "../../runtime/run-program.ts";
import type { StringEncryption } from "../../runtime/string-encryption.ts";
import { workspaceRoot } from "./workspace-root.ts";

export const UpdateSettings = z.object({
  channel: UpdateChannel.default("stable"),
  automatic: z.boolean().default(true),
});
export type UpdateSettings = z.infer<typeof UpdateSettings>;

const SavedToken = z.object({ target: z.string(), token: z.string() });
const SavedDevice = DeviceInfo.pick({ id: true });

/**
 * What the desktop app remembers from one run to the next, apart from the backend: small files in a
 * folder of its own. One that is missing or spoilt counts as never written.
 */
export class UserData {
  readonly folder: string;
  readonly #encryption: StringEncryption;
  readonly #run: RunProgram;
  /** Changes of one file come one after another, so that none is lost. */
  readonly #changes = new KeyedQueue<string>();

  constructor(folder: string, encryption: StringEncryption, run: RunProgram) {
    this.folder = folder;
    this.#encryption = encryption;
    this.#run = run;
  }

  get trustedFoldersFile(): string {
    return this.#path("trusted-folders.json");
  }

  /** What this computer lends each server. */
  get lendingFile(): string {
    return this.#path("lending.json");
  }

  get computerSettingsFile(): string {
    return this.#path("computer-use.json");
  }

  /** For the password prompts of `ssh`. */
  get sshFolder(): string {
    return this.#path("ssh");
  }

  /** For an update that waits to be installed on macOS. */
  get updateStaging(): string {
    return this.#path("update-staging");
  }

  /** This computer, under an id that it keeps. Fails when a new id can't be kept. */
  async device(hostName: string, platform: string): Promise<DeviceInfo> {
    const file = this.#path("device.json");
    let { id } = SavedDevice.safeParse(await readJson(file)).data ?? {};
    if (id === undefined) {
      id = randomUUID();
      await replaceFile(file, JSON.stringify({ id }));
    }
    return { id, name: computerName(hostName), platform: SYSTEMS[platform] ?? "Linux" };
  }

  /** Where the app's data is: on this computer or on a server. Null before the person chose. */
  async connection(): Promise<Connection | null> {
    try {
      return parseConnection(await readJson(this.#connectionFile));
    } catch {
      return null;
    }
  }

  async saveConnection(connection: Connection): Promise<void> {
    await replaceFile(this.#connectionFile, JSON.stringify(connection, null, 2));
  }

  async clearConnection(): Promise<void> {
    await rm(this.#connectionFile, { force: true });
  }

  /** The sign-in that was saved for this connection; null for any other. */
  async token(connection: Connection): Promise<string | null> {
    try {
      const text = await this.#encryption.decrypt(await readFile(this.#tokenFile, "utf8"));
      const { target, token } = SavedToken.parse(JSON.parse(text));
      return target === targetOf(connection) ? token : null;
    } catch {
      return null;
    }
  }

  /** Replaces the one of any other connection. Fails when it can't be encrypted or written. */
  async saveToken(connection: Connection, token: string): Promise<void> {
    const text = JSON.stringify({ target: targetOf(connection), token });
    await replaceFile(this.#tokenFile, await this.#encryption.encrypt(text));
  }

  async clearToken(): Promise<void> {
    await rm(this.#tokenFile, { force: true });
  }

  async updateSettings(): Promise<UpdateSettings> {
    const saved = UpdateSettings.safeParse(await readJson(this.#updatesFile));
    return saved.data ?? UpdateSettings.parse({});
  }

  async saveUpdateSettings(change: Partial<UpdateSettings>): Promise<void> {
    const file = this.#updatesFile;
    await this.#changes.run(file, async () => {
      const settings = { ...(await this.updateSettings()), ...change };
      await replaceFile(file, JSON.stringify(settings, null, 2));
    });
  }

  trustedFolders(): Promise<readonly string[]> {
    return trustedFolders(this.trustedFoldersFile);
  }

  /** Lets the app show and open what lies in the folder's workspace root, which it answers. */
  async trust(folder: string): Promise<string> {
    const root = await workspaceRoot(folder, this.#run);
    const file = this.trustedFoldersFile;
    await this.#changes.run(file, async () => {
      const folders = await this.trustedFolders();
      if (folders.includes(root)) return;
      await replaceFile(file, JSON.stringify([...folders, root], null, 2));
    });
    return root;
  }

  get #connectionFile(): string {
    return this.#path("connection.json");
  }

  get #tokenFile(): string {
    return this.#path("session.bin");
  }

  get #updatesFile(): string {
    return this.#path("updates.json");
  }

  #path(name: string): string {
    return join(this.folder, name);
  }
}

/** A computer's name as people know it. */
export const computerName = (hostName: string) => hostName.replace(/\.local$/i, "");

const SYSTEMS: Readonly<Record<string, string>> = { darwin: "macOS", win32: "Windows" };

const targetOf = (connection: Connection) =>
  connection.mode === "local" ? "local" : connection.serverUrl;

const readJson = async (file: string): Promise<unknown> =>
  parseJson(await readFile(file, "utf8").catch(() => ""));
