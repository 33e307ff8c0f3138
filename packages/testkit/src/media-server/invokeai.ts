/*
 * Plays an InvokeAI server whose queue takes a batch and lets each item be looked at until it's
 * done. Paths for an item or a model are picked out by pattern first; the rest go through the
 * switch. Enqueueing keeps the batch's seeds and gives out an id for each, and a finished item
 * uses its id to report its own seed and the name of a picture, which the images route then
 * serves. A new batch replaces the seeds, so ids refer to the latest one.
 */
import { madePng } from "./made-png.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";

type Item = Readonly<Record<string, unknown>>;

export interface InvokeAiOptions {
  readonly models?: readonly Item[];
  /** How an item of the queue is found, look by look; null for a look that fails. Afterwards done. */
  readonly looks?: readonly (Item | null)[];
}

const QUEUE = "/api/v1/queue/default";

/** A server whose queue runs graphs. */
export class InvokeAi implements MediaService {
  readonly #models: readonly Item[];
  readonly #looks: (Item | null)[];
  #seeds: readonly unknown[] = [];

  constructor({ models = [{ key: "m", base: "sd-1" }], looks = [] }: InvokeAiOptions = {}) {
    this.#models = models;
    this.#looks = [...looks];
  }

  answer({ method, url, form, json = {} }: LoggedMediaRequest): Response {
    const route = `${method} ${url.pathname}`;
    const [, item, cancel] = /\/queue\/default\/i\/(\d+)(\/cancel)?$/.exec(url.pathname) ?? [];
    const [, key] = /^\/api\/v2\/models\/i\/(.+)$/.exec(url.pathname) ?? [];
    if (item) return cancel ? Response.json({ status: "canceled" }) : this.#item(Number(item));
    if (key) {
      const model = this.#models.find((each) => each.key === decodeURIComponent(key));
      return model ? Response.json(model) : missing("No such model");
    }
    switch (route) {
      case "GET /api/v1/app/version":
        return Response.json({ version: "6" });
      case "GET /api/v2/models/":
        return Response.json({ models: this.#models });
      case "POST /api/v2/models/empty_model_cache":
        return Response.json(null);
      case "POST /api/v1/images/upload":
        return form?.get("file") instanceof File
          ? Response.json({ image_name: "input.png" }, { status: 201 })
          : missing("No file");
      case `POST ${QUEUE}/enqueue_batch`:
        return this.#enqueue(json.batch as Batch);
      default:
        return route.startsWith("GET /api/v1/images/i/picture%20")
          ? new Response(new Uint8Array(madePng(8, 8)))
          : missing("Not Found");
    }
  }

  /** Takes only graphs whose edges lead from one of its nodes to another. */
  #enqueue({ graph, data }: Batch): Response {
    const ends = graph.edges.flatMap(({ source, destination }) => [source, destination]);
    const lost = ends.find(({ node_id }) => !graph.nodes[node_id]);
    if (lost) return Response.json({ detail: `No node ${lost.node_id}` }, { status: 422 });
    this.#seeds = data[0][0].items;
    // Three seeds give the ids 3, 2, 1: id n belongs to the seed at n - 1, and the backward order
    // means that a client can't pair ids with its seeds by place.
    const item_ids = this.#seeds.map((_, at) => at + 1).reverse();
    return Response.json({ item_ids }, { status: 201 });
  }

  #item(id: number): Response {
    const look = this.#looks.shift();
    // null is a scripted failure, while undefined means that the script has run out, so the two
    // must be told apart.
    if (look === null) return new Response("", { status: 502 });
    // A scripted look without a status goes out as a 404 with that look as its body.
    if (look) return Response.json(look, { status: look.status ? 200 : 404 });
    // The mapping leads from l2i to copy, so the picture to take is the one under copy; resized is
    // in no mapping and is there to be passed over.
    return Response.json({
      status: "completed",
      session: {
        graph: { nodes: { noise: { seed: this.#seeds[id - 1] } } },
        source_prepared_mapping: { l2i: ["copy"] },
        results: {
          copy: { type: "image_output", image: { image_name: `picture ${id}` } },
          resized: { type: "image_output", image: { image_name: "other" } },
        },
      },
    });
  }
}

interface Batch {
  readonly graph: {
    readonly nodes: Readonly<Record<string, object>>;
    readonly edges: readonly { readonly source: End; readonly destination: End }[];
  };
  /**
   * Only the first entry of the first list is read; its items are the seeds, one for each item of
   * the queue.
   */
  readonly data: readonly [readonly [{ readonly items: readonly unknown[] }]];
}

interface End {
  readonly node_id: string;
}

const missing = (detail: string) => Response.json({ detail }, { status: 404 });
