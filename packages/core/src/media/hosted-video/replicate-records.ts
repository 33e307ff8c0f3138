import { rec, str } from "../../loose-values.ts";
import type { ImageAdapterDeps, ImageInstance } from "../media-adapter.ts";
import { readReplicate } from "./replicate-access.ts";

/** What Replicate knows of single models. */
export class ReplicateRecords {
  readonly #instance: ImageInstance;
  readonly #deps: Pick<ImageAdapterDeps, "fetch">;
  /** What a job names each model by. */
  readonly #jobNames = new Map<string, string>();

  constructor(instance: ImageInstance, deps: Pick<ImageAdapterDeps, "fetch">) {
    this.#instance = instance;
    this.#deps = deps;
  }

  async read(id: string, signal?: AbortSignal): Promise<Readonly<Record<string, unknown>>> {
    // What follows a colon names one of the model's versions.
    const [name = ""] = id.split(":");
    const path = name.split("/").map(encodeURIComponent).join("/");
    const record = await readReplicate(this.#instance, this.#deps, `models/${path}`, signal);
    const version = str(rec(record.latest_version).id);
    if (record.is_official === true) this.#jobNames.set(name, name);
    else if (version) this.#jobNames.set(name, `${name}:${version}`);
    return record;
  }

  /** Only the service's official models run by their name: all others need a version. */
  async jobName(id: string, signal: AbortSignal): Promise<string> {
    if (id.includes(":")) return id;
    if (!this.#jobNames.has(id)) await this.read(id, signal);
    return this.#jobNames.get(id) ?? id;
  }
}
