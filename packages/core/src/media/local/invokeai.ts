/*
 * Paints by putting a graph into the server's queue and following the items that come of it.
 * `generate` reads the model's record, uploads the picture to edit if there is one, and queues one
 * batch with a seed for each picture. A `QueuedJob` then looks at the items in turn, fetches
 * finished pictures and yields events. It also keeps the set of items that are still open, which
 * is what an abort has to cancel. Requests go through one `InvokeAi` object, which adds the base
 * URL and the headers.
 */
import { randomInt } from "node:crypto";
import { arr, num, rec, str } from "../../loose-values.ts";
import {
  bearer,
  jsonHeaders,
  mergedHeaders,
  probe,
  requestJson,
} from "../../providers/http/provider-request.ts";
import { classifyError, httpError, ProviderHttpError } from "../../providers/provider-errors.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInput,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { fileField } from "../requests/form-fields.ts";
import { guardImages } from "../requests/guard-images.ts";
import { multipart } from "../requests/multipart.ts";
import { failure } from "../requests/service-answers.ts";
import { waitFor } from "../requests/wait-for.ts";
import { buildGraph, NOISE_NODE, OUTPUT_NODE } from "./invokeai-graph.ts";
import { invokeAiModels } from "./invokeai-models.ts";
import { stopOnAbort } from "./stop-on-abort.ts";

const POLL_MS = 500;
/**
 * Holds for one call of `#look`, which starts counting anew, and not for the whole job.
 */
const POLL_FAILURES_ALLOWED = 20;
const QUEUE = "/api/v1/queue/default";
/** Seeds are whole numbers below this. */
const SEEDS = 2 ** 31;

interface InvokeAiOptions {
  readonly pollMs?: number;
}

export function createInvokeAi(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  { pollMs = POLL_MS }: InvokeAiOptions = {},
): ImageAdapter {
  const server = new InvokeAi(instance, deps);
  const versionUrl = `${instance.baseUrl}/api/v1/app/version`;
  return {
    type: "invokeai",
    listModels: async (signal) =>
      invokeAiModels(instance, await server.read("/api/v2/models/?model_type=main", signal)),
    health: (signal) =>
      probe(deps, instance, versionUrl, jsonHeaders(instance, bearer(instance)), signal),
    generate: (request) => guardImages(request, instance, () => generate(server, request, pollMs)),
    free: async (signal) => {
      const response = await server.send("POST", "/api/v2/models/empty_model_cache", { signal });
      // Nobody reads the body, so it is cancelled to let go of the connection.
      await response.body?.cancel();
    },
  };
}

/** How one server is spoken to. */
class InvokeAi {
  readonly instance: ImageInstance;
  readonly #deps: ImageAdapterDeps;

  constructor(instance: ImageInstance, deps: ImageAdapterDeps) {
    this.instance = instance;
    this.#deps = deps;
  }

  async read(path: string, signal?: AbortSignal): Promise<Readonly<Record<string, unknown>>> {
    const headers = jsonHeaders(this.instance, bearer(this.instance));
    const url = this.instance.baseUrl + path;
    return rec(await requestJson(this.#deps, this.instance, url, { headers, signal }));
  }

  /**
   * Returns the response whatever its status, so the caller has to check `ok` where it matters.
   * Without `json` no body is sent.
   */
  send(
    method: string,
    path: string,
    { json, signal }: { readonly json?: object; readonly signal?: AbortSignal | undefined },
  ): Promise<Response> {
    const headers = jsonHeaders(this.instance, bearer(this.instance));
    const body = json && JSON.stringify(json);
    return this.#deps.fetch(this.instance.baseUrl + path, { method, headers, body, signal });
  }

  /** @returns the name that the server gave the picture */
  async upload(input: ImageInput, signal: AbortSignal): Promise<string> {
    // The content type carries the boundary between the parts, so it must come from the same call
    // as the body.
    const { body, contentType } = multipart([fileField("file", input)]);
    // Marked as intermediate, like the nodes of the graph, so that the input doesn't show up in
    // the gallery.
    const query = "image_category=general&is_intermediate=true";
    const response = await this.#deps.fetch(
      `${this.instance.baseUrl}/api/v1/images/upload?${query}`,
      {
        method: "POST",
        headers: { ...this.#plainHeaders(), "content-type": contentType },
        body,
        signal,
      },
    );
    if (!response.ok) throw new ProviderHttpError(await httpError(response, this.instance));
    const name = str(rec(await response.json()).image_name);
    if (!name) throw new Error(`${this.instance.name} didn't take the image.`);
    return name;
  }

  async picture(name: string, signal: AbortSignal): Promise<Uint8Array<ArrayBuffer>> {
    const url = `${this.instance.baseUrl}/api/v1/images/i/${encodeURIComponent(name)}/full`;
    const response = await this.#deps.fetch(url, { headers: this.#plainHeaders(), signal });
    if (!response.ok) throw new Error(`Fetching the image failed (${response.status}).`);
    return new Uint8Array(await response.arrayBuffer());
  }

  /**
   * Leaves out the JSON headers: an upload sets a content type of its own, and fetching a picture
   * sends no body.
   */
  #plainHeaders(): Record<string, string> {
    return mergedHeaders(this.instance.headers, bearer(this.instance));
  }
}

async function* generate(
  server: InvokeAi,
  request: ImageRequest,
  pollMs: number,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { signal, count, references } = request;
  const { instance } = server;
  // The request has just the model's key, but the graph also needs its hash, name, base and type.
  const model = await server.read(`/api/v2/models/i/${encodeURIComponent(request.model)}`, signal);
  // Further references are ignored, in line with the `maxReferences` of 1 that the models are
  // listed with.
  const [picture] = references;
  const input = picture && (await server.upload(picture, signal));
  const seed = request.seed ?? randomInt(SEEDS);
  const graph = buildGraph(request, { model, seed, input });
  // The graph holds the first seed, and the batch puts each of these in its place. Seed 100 with a
  // count of 3 gives 100, 101 and 102, and so three items.
  const seeds = Array.from({ length: count }, (_, at) => seed + at);
  // The same graph again would give the same picture again: only its seed is another.
  const data = [[{ node_path: NOISE_NODE, field_name: "seed", items: seeds }]];
  const response = await server.send("POST", `${QUEUE}/enqueue_batch`, {
    json: { prepend: false, batch: { graph, runs: 1, origin: "velmora", data } },
    signal,
  });
  // A refused batch ends as an event, while a failed read or upload above throws.
  if (!response.ok) {
    yield failure(await httpError(response, instance));
    return;
  }
  const queued = arr(rec(await response.json()).item_ids).flatMap((id) => num(id) ?? []);
  // The server lists the newest first.
  const items = queued.sort((a, b) => a - b);
  // Without this check a job with no items would run straight to "done" and show no picture.
  if (items.length === 0) throw new Error(`${instance.name} queued nothing.`);
  yield* new QueuedJob(server, items, signal, pollMs).events();
}

/** Pictures that wait in the server's queue, one item each. */
class QueuedJob {
  readonly #server: InvokeAi;
  readonly #items: readonly number[];
  readonly #signal: AbortSignal;
  readonly #pollMs: number;
  /** Those that the server still has to do. */
  readonly #open: Set<number>;

  constructor(server: InvokeAi, items: readonly number[], signal: AbortSignal, pollMs: number) {
    this.#server = server;
    this.#items = items;
    this.#signal = signal;
    this.#pollMs = pollMs;
    this.#open = new Set(items);
  }

  events(): AsyncGenerator<ImageEvent, void, undefined> {
    // `limit` is a signal of its own, since the job's signal is already aborted by the time this
    // is needed and would stop these requests too. The set is read at that moment, so finished
    // items are left alone.
    const cancel = (item: number, limit: AbortSignal) =>
      this.#server.send("PUT", `${QUEUE}/i/${item}/cancel`, { signal: limit });
    return stopOnAbort(this.#follow(), this.#signal, (limit) =>
      [...this.#open].map((item) => cancel(item, limit)),
    );
  }

  /**
   * Follows the items in order, so that pictures come in the order of their seeds, even if a later
   * one is ready first. An image leads on to the next item and a "finish" ends the job; otherwise
   * the same item is looked at again after a pause.
   */
  async *#follow(): AsyncGenerator<ImageEvent, void, undefined> {
    for (const [at, id] of this.#items.entries()) {
      for (;;) {
        const item = await this.#look(id);
        const event = await this.#eventOf(item, at);
        if (event) yield event;
        if (event?.type === "finish") return;
        if (event?.type === "image") break;
        await waitFor(this.#pollMs, this.#signal);
      }
    }
    yield { type: "finish", reason: "done" };
  }

  async #look(id: number): Promise<Readonly<Record<string, unknown>>> {
    for (let failures = 1; ; failures += 1) {
      try {
        return await this.#server.read(`${QUEUE}/i/${id}`, this.#signal);
      } catch (cause) {
        // Anything but an HTTP error that isn't worth a retry gets another try, a lost connection
        // included. The 21st failure in a row is thrown.
        const isFinal = cause instanceof ProviderHttpError && !cause.error.retryable;
        if (isFinal || failures > POLL_FAILURES_ALLOWED) throw cause;
        await waitFor(this.#pollMs, this.#signal);
      }
    }
  }

  async #eventOf(
    item: Readonly<Record<string, unknown>>,
    at: number,
  ): Promise<ImageEvent | undefined> {
    const { instance } = this.#server;
    const id = this.#items[at] ?? 0;
    switch (item.status) {
      case "completed":
        // Taken out before the picture is fetched: an abort during the download has nothing left
        // to cancel for this item.
        this.#open.delete(id);
        return this.#image(rec(item.session));
      case "failed": {
        this.#open.delete(id);
        const detail = [item.error_type, item.error_message].filter(Boolean).join(": ");
        return failure(classifyError(instance, undefined, "failed", detail));
      }
      case "canceled": {
        this.#open.delete(id);
        // If the caller aborted, the job has to end as aborted and not with a message that it was
        // cancelled on the server.
        this.#signal.throwIfAborted();
        const message = `The job was cancelled in ${instance.name}.`;
        return failure({ code: "provider_error", message, retryable: false });
      }
      case "in_progress": {
        // Counts whole pictures: while the second of four is made, the fraction is 1 / 4. For a
        // single picture it would stay 0, so it is left out.
        const count = this.#items.length;
        return { type: "progress", ...(count > 1 && { fraction: at / count }) };
      }
      default:
        // Such as "pending": there is nothing to tell, and `#follow` waits and looks again.
        return undefined;
    }
  }

  async #image(session: Readonly<Record<string, unknown>>): Promise<ImageEvent> {
    const name = pictureName(session);
    if (!name) throw new Error(`${this.#server.instance.name} finished without an image.`);
    const bytes = await this.#server.picture(name, this.#signal);
    // Read from the item's own graph, where the batch has put the seed of this picture.
    const seed = num(rec(rec(rec(session.graph).nodes)[NOISE_NODE]).seed);
    return { type: "image", bytes, ...(seed !== undefined && { seed }) };
  }
}

/** The server runs copies of the graph's nodes, and tells which came from which. */
function pictureName(session: Readonly<Record<string, unknown>>): string | undefined {
  const results = rec(session.results);
  // Results are kept under the ids of the copies, so "l2i" has to be translated before its picture
  // can be found.
  const copies = arr(rec(session.source_prepared_mapping)[OUTPUT_NODE]);
  const own = copies.map((id) => results[String(id)]).find(Boolean);
  // Used when the mapping leads to no result. An edit's resized input may be among the pictures
  // too, so the last one is taken.
  const last = Object.values(results).findLast((result) => rec(result).type === "image_output");
  return str(rec(rec(own ?? last).image).image_name);
}
