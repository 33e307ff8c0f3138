import { messageOf } from "@velmora/core/message-of";
import type { Port } from "@velmora/protocol/channel";
import { channelTransport } from "@velmora/protocol/rpc/channel-transport";
import { contract } from "@velmora/protocol/rpc/contract";
import { createRpcClient } from "@velmora/protocol/rpc/rpc-client";

export interface FolderOpenerNeeds {
  /** Answers the root that the app may work in from then on. */
  readonly trust: (folder: string) => Promise<string>;
  /** A line to the backend as the signed-in person; null while there is none. */
  readonly openPort: () => Port | null;
  readonly show: (route: string) => Promise<void>;
}

/** Opens the folders that the app was started with for work, once somebody is signed in. */
export class FolderOpener {
  readonly #needs: FolderOpenerNeeds;
  #waiting: string[] = [];

  constructor(needs: FolderOpenerNeeds) {
    this.#needs = needs;
  }

  async open(folders: readonly string[]): Promise<void> {
    this.#waiting.push(...folders);
    await this.openWaiting();
  }

  /** For when the backend is there, or somebody has just signed in. */
  async openWaiting(): Promise<void> {
    if (this.#waiting.length === 0) return;
    const port = this.#needs.openPort();
    if (!port) return;
    const folders = this.#waiting;
    this.#waiting = [];
    const backend = createRpcClient(contract, channelTransport(port));
    try {
      for (const folder of folders) {
        // The page asks whether the person trusts a new one, before anything works there.
        const path = await this.#needs.trust(folder);
        const { id } = await backend.call("workspaces.addLocal", { path, trust: false });
        await this.#needs.show(`#/code?workspace=${encodeURIComponent(id)}`);
      }
    } catch (error) {
      console.error(`A folder couldn’t be opened: ${messageOf(error)}`);
    } finally {
      port.close();
    }
  }
}
