import { arr, isRecord, rec, str } from "../../loose-values.ts";
import { mapAtMost } from "../../map-at-most.ts";
import { unlessAborted } from "../../unless-aborted.ts";
import { rootUrl } from "../http/api-url.ts";
import { bearer, type JsonRequest, jsonHeaders, requestJson } from "../http/provider-request.ts";
import type { AdapterDeps, ProviderInstance, StreamEvent } from "../model-adapter.ts";
import { asCount } from "./gguf-values.ts";
import { type OllamaShowInfo, parseShow } from "./show-info.ts";

/** An entry of the server's list of models. */
export interface OllamaTag {
  readonly name: string;
  /** Bytes of the weights. */
  readonly size: number | undefined;
  /** Changes with the model. */
  readonly stamp: string;
}

/** How long a reply may wait for the news whether its model is loaded. */
const PS_TIMEOUT_MS = 800;

const SHOWN_AT_ONCE = 4;

/** What a server tells about itself; what it told about a model is kept until it is forgotten. */
export class OllamaServer {
  readonly #instance: ProviderInstance;
  readonly #deps: Pick<AdapterDeps, "fetch">;
  readonly #shown = new Map<string, Promise<OllamaShowInfo | null>>();

  constructor(instance: ProviderInstance, deps: Pick<AdapterDeps, "fetch">) {
    this.#instance = instance;
    this.#deps = deps;
  }

  url(path: string): string {
    return rootUrl(this.#instance.baseUrl, path);
  }

  headers(): Record<string, string> {
    return jsonHeaders(this.#instance, bearer(this.#instance));
  }

  async tags(signal?: AbortSignal): Promise<OllamaTag[]> {
    const { models } = rec(await this.#ask("/api/tags", { signal }));
    return arr(models)
      .filter(isRecord)
      .flatMap((entry) => {
        const { name: given, model, digest, modified_at: modified, size } = entry;
        const name = str(given) ?? str(model);
        if (name === undefined) return [];
        const stamp = [name, digest, modified, size].map((value) => value ?? "").join("@");
        return { name, size: asCount(size), stamp };
      });
  }

  /** Null when the server doesn't answer. */
  show(model: string, signal?: AbortSignal): Promise<OllamaShowInfo | null> {
    const known = this.#shown.get(model);
    if (known) return unlessAborted(known, signal);
    // Others may wait for the same answer, so none of them can cancel the request.
    const lookup = this.#lookUp(model);
    this.#shown.set(model, lookup);
    void lookup.then((info) => {
      if (info === null && this.#shown.get(model) === lookup) this.#shown.delete(model);
    });
    return unlessAborted(lookup, signal);
  }

  async showAll(
    models: readonly string[],
    signal?: AbortSignal,
  ): Promise<(OllamaShowInfo | null)[]> {
    this.#shown.clear();
    return mapAtMost(SHOWN_AT_ONCE, models, (model) => this.show(model, signal));
  }

  forget(model: string): void {
    this.#shown.delete(model);
  }

  /** What the server does before it writes; undefined when it doesn't say so in time. */
  async phaseOf(
    model: string,
    signal: AbortSignal,
  ): Promise<Extract<StreamEvent, { type: "phase" }>["phase"] | undefined> {
    const limited = AbortSignal.any([signal, AbortSignal.timeout(PS_TIMEOUT_MS)]);
    const answer = await this.#ask("/api/ps", { signal: limited }).catch(() => undefined);
    const { models: loaded } = rec(answer);
    if (!Array.isArray(loaded)) return undefined;
    const names = loaded.flatMap((entry) => [rec(entry).name, rec(entry).model]);
    const isLoaded = names.some((name) => withTag(str(name) ?? "") === withTag(model));
    return isLoaded ? "reading" : "loading";
  }

  async #lookUp(model: string): Promise<OllamaShowInfo | null> {
    const ask = (body: object) =>
      this.#ask("/api/show", { method: "POST", body }).then(parseShow, () => null);
    const info = await ask({ model });
    const wantsMore = info?.needsVerbose && this.#instance.vramGiB !== undefined;
    return wantsMore ? ((await ask({ model, verbose: true })) ?? info) : info;
  }

  #ask(path: string, request: Omit<JsonRequest, "headers">): Promise<unknown> {
    const options = { ...request, headers: this.headers() };
    return requestJson(this.#deps, this.#instance, this.url(path), options);
  }
}

function withTag(model: string): string {
  return model.includes(":") ? model : `${model}:latest`;
}
