/*
 * Runs the server that offers a local backend on the network, and keeps the owner's choice about
 * it in `network.json`. Starting, stopping and changing pass through one queue, so that the choice
 * and the running server stay in step. `start` reads the saved choice and must have done so before
 * the first `set`, because it replaces the choice as a whole. A server that fails to open leaves
 * its reason in `#error`, which `status` hands on.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { type NetworkShare, type NetworkShareChange, SharePort } from "@velmora/protocol/accounts";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { z } from "zod";
import { replaceFile } from "../../fs/replace-file.ts";
import { messageOf } from "../../message-of.ts";
import { ShareError } from "../../network/share-error.ts";
import type { NetworkServer } from "../areas/sharing.ts";
import { type BackendPlatform, isLocal } from "../backend-platform.ts";
import type { Services } from "../services.ts";
import { shareListener } from "./share-listener.ts";

/**
 * Each field falls back by itself, so one bad value doesn't lose the others: `{"enabled": true,
 * "port": "x"}` becomes enabled on port 7340 with no password set.
 */
const ShareChoice = z.object({
  enabled: z.boolean().catch(false),
  port: SharePort.catch(7340),
  /** Nobody can sign in over the network before the owner chose a password for it. */
  passwordSet: z.boolean().catch(false),
});
type ShareChoice = z.infer<typeof ShareChoice>;

const NO_PASSWORD = "Choose a password for the other devices first.";

export function canShare(platform: BackendPlatform): boolean {
  return isLocal(platform) && platform.share !== undefined;
}

/** The desktop app's own backend, offered to the person's other devices on the local network. */
export class NetworkSharing {
  readonly #services: Services;
  readonly #changes = new KeyedQueue<"share">();
  #choice: ShareChoice = ShareChoice.parse({});
  /**
   * Null while nothing listens, also after a failed start.
   */
  #server: Awaited<ReturnType<NetworkServer["start"]>> | null = null;
  #error: string | null = null;

  constructor(services: Services) {
    this.#services = services;
  }

  /** Shares if the person wanted that before. A share that can't start never fails the backend. */
  async start(): Promise<void> {
    if (!canShare(this.#services.platform)) return;
    this.#choice = await readChoice(this.#file);
    if (this.#choice.enabled) await this.#changes.run("share", () => this.#open());
  }

  stop(): Promise<void> {
    // Leaves the saved choice alone, so sharing resumes at the next start.
    return this.#changes.run("share", () => this.#close());
  }

  status(): NetworkShare {
    const { accounts, networkServer } = this.#services;
    const { enabled, port, passwordSet } = this.#choice;
    // `enabled` is what the person wants and `listening` what is true now; they differ when the
    // server couldn't start.
    return {
      enabled,
      port,
      listening: this.#server !== null,
      error: enabled ? this.#error : null,
      addresses: networkServer.addresses(port),
      username: accounts.setupRequired() ? "" : accounts.owner().username,
      passwordSet,
      signedIn: accounts.networkSignIns(),
    };
  }

  /** One change after another: two at once could leave a server running that nobody ends. */
  set(change: NetworkShareChange): Promise<NetworkShare> {
    return this.#changes.run("share", async () => {
      // The default port is taken inside the queue, so it is the one that earlier changes left.
      const { password, enabled, port = this.#choice.port } = change;
      // Comes before the check below, so that one change may both set the first password and turn
      // sharing on.
      if (password !== undefined) await this.#setPassword(password);
      if (enabled && !this.#choice.passwordSet) throw appError("invalid_input", NO_PASSWORD);
      const isMoved = port !== this.#choice.port;
      this.#choice = { ...this.#choice, enabled, port };
      // Saved before the server opens, so the choice outlasts a failed start and is tried again
      // next time.
      await saveChoice(this.#file, this.#choice);
      if (!enabled) {
        await this.#close();
        this.signOutAll();
        // A running server is left alone unless its port changes. From 7340 to 8000 it closes and
        // opens again; enabling once more after a failure tries anew.
        this.#error = null;
      } else if (!this.#server || isMoved) {
        await this.#close();
        await this.#open();
      }
      return this.status();
    });
  }

  /** Ends every sign-in that was made over the network, and keeps sharing. */
  signOutAll(): void {
    const { accounts, broadcasts } = this.#services;
    accounts.revokeNetwork();
    broadcasts.signOutWhere(({ client }) => client.network === true);
  }

  get #file(): string {
    return join(this.#services.platform.configDir, "network.json");
  }

  async #setPassword(password: string): Promise<void> {
    await this.#services.accounts.setOwnerPassword(password);
    // Whoever signed in over the network with the old password has to sign in again.
    this.signOutAll();
    this.#choice = { ...this.#choice, passwordSet: true };
  }

  async #open(): Promise<void> {
    const { platform, networkServer } = this.#services;
    const { port, passwordSet } = this.#choice;
    // Also clears the error of an earlier attempt.
    this.#error = passwordSet ? null : NO_PASSWORD;
    if (!passwordSet) return;
    try {
      this.#server = await networkServer.start(shareListener(this.#services), {
        port,
        uiDir: platform.share?.uiDir ?? null,
        logger: platform.logger,
      });
    } catch (error) {
      platform.logger.error("Sharing on the network failed", error);
      // A `ShareError` is shown in its own words, any other error behind a general sentence.
      // Neither is thrown, so `set` still answers with a status.
      const reason = messageOf(error);
      this.#error =
        error instanceof ShareError ? reason : `Velmora couldn’t share on the network: ${reason}`;
    }
  }

  /** Forgets the server first, so that the status tells meanwhile that it is gone. */
  async #close(): Promise<void> {
    const server = this.#server;
    this.#server = null;
    await server?.close();
  }
}

async function readChoice(file: string): Promise<ShareChoice> {
  try {
    return ShareChoice.parse(JSON.parse(await readFile(file, "utf8")));
  } catch {
    // A missing file or broken JSON counts as never having chosen: sharing is off.
    return ShareChoice.parse({});
  }
}

async function saveChoice(file: string, choice: ShareChoice): Promise<void> {
  await replaceFile(file, `${JSON.stringify(choice, null, 2)}\n`);
}
