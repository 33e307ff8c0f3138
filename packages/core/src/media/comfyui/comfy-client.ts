import { createHash, randomInt, randomUUID } from "node:crypto";
import type { SavedImageWorkflow } from "@velmora/protocol/images";
import { arr, num, parseJson, rec, str } from "../../loose-values.ts";
import {
  bearer,
  type JsonRequest,
  jsonHeaders,
  mergedHeaders,
  requestJson,
} from "../../providers/http/provider-request.ts";
import { httpError, ProviderHttpError } from "../../providers/provider-errors.ts";
import { unlessAborted } from "../../unless-aborted.ts";
import type { ImageAdapterDeps, ImageInput, ImageInstance } from "../media-adapter.ts";
import type { MediaSocket } from "../requests/media-socket.ts";
import { multipart } from "../requests/multipart.ts";
import type { ComfyGraph } from "./comfy-graph.ts";
import type { NodeEntry } from "./node-info.ts";

/** A file that a job wrote on the server. */
export interface ComfyFile {
  readonly filename: string;
  readonly subfolder: string;
  readonly type: string;
}

/** The ids of the jobs on the server, the next one first. */
export interface ComfyQueue {
  readonly running: readonly string[];
  readonly pending: readonly string[];
}

/** A job that is taken may still come with errors of nodes that won't run. */
export type Submission =
  | { readonly ok: true; readonly warnings: unknown }
  | { readonly ok: false; readonly body: unknown };

/** Where uploaded pictures go, within the server's folder for temporary files. */
const UPLOAD_FOLDER = "velmora";

const FREE_MS = 15_000;
const COLOURS = 0xffffff;

/** The HTTP and WebSocket interface of one ComfyUI server. */
export class ComfyClient {
  readonly #instance: ImageInstance;
  readonly #deps: ImageAdapterDeps;

  constructor(instance: ImageInstance, deps: ImageAdapterDeps) {
    this.#instance = instance;
    this.#deps = deps;
  }

  get healthUrl(): string {
    return this.#url("/system_stats");
  }

  /** For requests without a JSON body. */
  get headers(): Record<string, string> {
    return mergedHeaders(this.#instance.headers, bearer(this.#instance));
  }

  /** Undefined when the server has no such node. */
  async nodeInfo(node: string, signal?: AbortSignal): Promise<NodeEntry | undefined> {
    const answer = rec(await this.#getJson(`/object_info/${encodeURIComponent(node)}`, signal));
    return Object.hasOwn(answer, node) ? rec(answer[node]) : undefined;
  }

  /** Undefined when no connection comes about: jobs can be followed without one. */
  async openSocket(
    clientId: string,
    signal: AbortSignal,
    connectMs: number,
  ): Promise<MediaSocket | undefined> {
    const url = `${this.#url("/ws").replace(/^http/, "ws")}?clientId=${encodeURIComponent(clientId)}`;
    const tooLong = new AbortController();
    const limit = AbortSignal.any([signal, tooLong.signal]);
    const timer = setTimeout(() => {
      tooLong.abort(new Error("The connection took too long."));
    }, connectMs);
    try {
      const opening = this.#deps.socket?.(url, limit);
      // It may open all the same when nobody waits for it any more.
      opening?.then((socket) => limit.aborted && socket.close()).catch(() => {});
      return await (opening && unlessAborted(opening, limit));
    } catch {
      signal.throwIfAborted();
      return undefined;
    } finally {
      clearTimeout(timer);
    }
  }

  /** The id of the job is the caller's, who can so find it when the answer gets lost. */
  async submit(
    graph: ComfyGraph,
    clientId: string,
    promptId: string,
    signal?: AbortSignal,
  ): Promise<Submission> {
    const job = {
      prompt: graph,
      client_id: clientId,
      prompt_id: promptId,
      extra_data: { preview_method: "auto" },
    };
    const response = await this.#post("/prompt", job, signal);
    const text = await response.text();
    const body = parseJson(text);
    if (body === undefined) {
      const status = response.ok ? 502 : response.status;
      throw new ProviderHttpError(await httpError(new Response(text, { status }), this.#instance));
    }
    return response.ok ? { ok: true, warnings: rec(body).node_errors } : { ok: false, body };
  }

  async queue(signal?: AbortSignal): Promise<ComfyQueue> {
    const { queue_running, queue_pending } = rec(await this.#getJson("/queue", signal));
    return { running: promptIds(queue_running), pending: promptIds(queue_pending) };
  }

  /** Undefined while the server keeps no record of the job. */
  async history(
    promptId: string,
    signal?: AbortSignal,
  ): Promise<Readonly<Record<string, unknown>> | undefined> {
    const answer = rec(await this.#getJson(`/history/${encodeURIComponent(promptId)}`, signal));
    return Object.hasOwn(answer, promptId) ? rec(answer[promptId]) : undefined;
  }

  async view(
    { filename, subfolder, type }: ComfyFile,
    signal?: AbortSignal,
  ): Promise<Uint8Array<ArrayBuffer>> {
    const query = new URLSearchParams({ filename, subfolder, type });
    const response = await this.#get(`/view?${query}`, signal);
    return new Uint8Array(await response.arrayBuffer());
  }

  /** Answers the name by which a `LoadImage` node finds the picture. */
  async upload({ name, mime, bytes }: ImageInput, signal?: AbortSignal): Promise<string> {
    // Jobs that run at once may each have a "mask.png", and the server keeps one file of a name.
    const filename = `${createHash("sha256").update(bytes).digest("hex").slice(0, 16)}-${name}`;
    const form = multipart([
      { name: "image", filename, mime, bytes },
      { name: "type", value: "temp" },
      { name: "subfolder", value: UPLOAD_FOLDER },
      { name: "overwrite", value: "true" },
    ]);
    const response = await this.#deps.fetch(this.#url("/upload/image"), {
      method: "POST",
      headers: mergedHeaders(this.headers, { "content-type": form.contentType }),
      body: form.body,
      ...(signal && { signal }),
    });
    await this.#expectOk(response);
    const answer = rec(await response.json());
    const stored = str(answer.name);
    if (stored === undefined) {
      throw new Error(`${this.#instance.name} didn't say where it put the image.`);
    }
    const subfolder = str(answer.subfolder);
    return `${subfolder ? `${subfolder}/` : ""}${stored} [temp]`;
  }

  /** A job without models makes the server let go of those that it holds. */
  async free(signal: AbortSignal = AbortSignal.timeout(FREE_MS)): Promise<void> {
    // With the same colour twice, the server would answer from its cache and do nothing.
    const picture = { width: 8, height: 8, batch_size: 1, color: randomInt(COLOURS) };
    const graph = {
      "1": { class_type: "EmptyImage", inputs: picture },
      "2": { class_type: "PreviewImage", inputs: { images: ["1", 0] } },
    };
    const { ok } = await this.submit(graph, randomUUID(), randomUUID(), signal);
    if (!ok) {
      throw new Error(`${this.#instance.name} didn't take the job that lets go of its models.`);
    }
  }

  /** `/interrupt` ends whatever runs, so it is only sent once the queue shows that it's this job. */
  async stop(promptId: string, signal?: AbortSignal): Promise<void> {
    // A waiting job may start before it is taken off the queue.
    for (let look = 1; look <= 2; look += 1) {
      const { running, pending } = await this.queue(signal);
      if (running.includes(promptId)) {
        await this.#command("/interrupt", { prompt_id: promptId }, signal);
        return;
      }
      if (!pending.includes(promptId)) return;
      await this.#command("/queue", { delete: [promptId] }, signal);
    }
  }

  async userWorkflows(signal?: AbortSignal): Promise<SavedImageWorkflow[]> {
    const query = "dir=workflows&recurse=true&split=false&full_info=true";
    return arr(await this.#getJson(`/userdata?${query}`, signal)).flatMap((entry) => {
      const { path, size: bytes, modified: time } = rec(entry);
      const size = num(bytes);
      const modified = num(time);
      if (typeof path !== "string" || !path) return [];
      return {
        path,
        ...(size !== undefined && { size }),
        ...(modified !== undefined && { modified }),
      };
    });
  }

  async userWorkflow(path: string, signal?: AbortSignal): Promise<string> {
    const file = encodeURIComponent(`workflows/${path}`);
    return (await this.#get(`/userdata/${file}`, signal)).text();
  }

  #url(path: string): string {
    return this.#instance.baseUrl + path;
  }

  #getJson(path: string, signal: AbortSignal | undefined): Promise<unknown> {
    const request: JsonRequest = { headers: this.headers, ...(signal && { signal }) };
    return requestJson(this.#deps, this.#instance, this.#url(path), request);
  }

  async #get(path: string, signal: AbortSignal | undefined): Promise<Response> {
    const response = await this.#deps.fetch(this.#url(path), {
      headers: this.headers,
      ...(signal && { signal }),
    });
    await this.#expectOk(response);
    return response;
  }

  #post(path: string, body: object, signal: AbortSignal | undefined): Promise<Response> {
    return this.#deps.fetch(this.#url(path), {
      method: "POST",
      headers: jsonHeaders(this.#instance, bearer(this.#instance)),
      body: JSON.stringify(body),
      ...(signal && { signal }),
    });
  }

  async #command(path: string, body: object, signal: AbortSignal | undefined): Promise<void> {
    const response = await this.#post(path, body, signal);
    await this.#expectOk(response);
    // An unread body would keep the connection.
    await response.body?.cancel();
  }

  async #expectOk(response: Response): Promise<void> {
    if (!response.ok) throw new ProviderHttpError(await httpError(response, this.#instance));
  }
}

/** The files that one node wrote. */
export function outputImages(output: unknown): ComfyFile[] {
  const { images, gifs, audio } = rec(output);
  return [images, gifs, audio].flatMap(arr).flatMap((entry) => {
    const { filename, subfolder, type } = rec(entry);
    if (typeof filename !== "string") return [];
    return { filename, subfolder: str(subfolder) ?? "", type: str(type) ?? "output" };
  });
}

/** The server lists `[number, id, …]` as its heap happens to lie. */
function promptIds(list: unknown): string[] {
  return arr(list)
    .map(arr)
    .toSorted(([a], [b]) => (num(a) ?? 0) - (num(b) ?? 0))
    .flatMap(([, id]) => str(id) ?? []);
}
