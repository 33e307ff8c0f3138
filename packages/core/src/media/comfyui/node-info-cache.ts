import { mapAtMost } from "../../map-at-most.ts";
import { unlessAborted } from "../../unless-aborted.ts";
import type { ComfyClient } from "./comfy-client.ts";
import { DISCOVERY_NODES } from "./discover-models.ts";
import type { NodeInfo } from "./node-info.ts";

const NODE_READS_AT_ONCE = 4;

export async function readNodeInfo(
  client: Pick<ComfyClient, "nodeInfo">,
  classes: readonly string[],
  signal?: AbortSignal,
): Promise<NodeInfo> {
  const entries = await mapAtMost(
    NODE_READS_AT_ONCE,
    classes,
    async (name) => [name, await client.nodeInfo(name, signal)] as const,
  );
  return new Map(entries.flatMap(([name, entry]) => (entry ? [[name, entry]] : [])));
}

interface Reading {
  readonly info: Promise<NodeInfo>;
  /** Of the one who began it. */
  readonly signal: AbortSignal | undefined;
}

/** What the server has, read once for all jobs until there is a sign that it has changed. */
export class NodeInfoCache {
  readonly #client: Pick<ComfyClient, "nodeInfo">;
  #reading: Reading | undefined;

  constructor(client: Pick<ComfyClient, "nodeInfo">) {
    this.#client = client;
  }

  forget(): void {
    this.#reading = undefined;
  }

  /** Reads it anew, for everybody. */
  fresh(signal?: AbortSignal): Promise<NodeInfo> {
    const info = readNodeInfo(this.#client, DISCOVERY_NODES, signal);
    const reading = { info, signal };
    this.#reading = reading;
    info.catch(() => {
      if (this.#reading === reading) this.#reading = undefined;
    });
    return info;
  }

  async get(signal: AbortSignal): Promise<NodeInfo> {
    const reading = this.#reading;
    if (!reading) return this.fresh(signal);
    try {
      return await unlessAborted(reading.info, signal);
    } catch (failure) {
      // That the job which began it was stopped is no reason for this one to fail.
      if (signal.aborted || !reading.signal?.aborted) throw failure;
      return this.get(signal);
    }
  }
}
