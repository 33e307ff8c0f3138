import { setTimeout as sleep } from "node:timers/promises";
import { madePng } from "./made-png.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { unknownField } from "./scripted-answers.ts";

export interface A1111Options {
  /** What its lists answer, by their routes. All others it doesn't have. */
  readonly lists?: Readonly<Record<string, unknown>>;
  /** What it tells of a job, look by look. The job isn't done before all of them. */
  readonly looks?: readonly object[];
  /** The answer to a job; without it, the pictures that were asked for. */
  readonly result?: { readonly status?: number; readonly json: object };
  /** It refuses fields that aren't among these. */
  readonly fields?: string;
}

const ROOT = "/sdapi/v1/";

/** A server with the API of AUTOMATIC1111. */
export class A1111 implements MediaService {
  readonly #options: A1111Options;
  readonly #looks: object[];
  #isUnloaded = false;

  constructor(options: A1111Options = {}) {
    this.#options = options;
    this.#looks = [...(options.looks ?? [])];
  }

  async answer({ method, url, json = {}, signal }: LoggedMediaRequest): Promise<Response> {
    const { lists = {}, result, fields, looks } = this.#options;
    const route = url.pathname.slice(ROOT.length);
    const list = lists[route];
    if (method === "GET" && list) return Response.json(list);
    if (method === "GET" && route === "progress" && looks) {
      return Response.json(this.#looks.shift() ?? {});
    }
    if (method !== "POST") return missing();
    if (route === "unload-checkpoint" || route === "reload-checkpoint") {
      this.#isUnloaded = route === "unload-checkpoint";
    }
    if (/^(?:interrupt|unload-checkpoint|reload-checkpoint)$/.test(route)) {
      return Response.json(null);
    }
    if (route !== "txt2img" && route !== "img2img") return missing();
    const unknown = fields && unknownField(Object.keys(json), fields);
    if (unknown) return Response.json({ errors: `Unexpected ${unknown}` }, { status: 422 });
    if (this.#isUnloaded) {
      const errors =
        "Expected all tensors to be on the same device, but found at least two devices";
      return Response.json({ error: "RuntimeError", errors }, { status: 500 });
    }
    while (this.#looks.length > 0 && !signal.aborted) await sleep(1);
    if (result) return Response.json(result.json, { status: result.status ?? 200 });
    const image = madePng(8, 8).toString("base64");
    return Response.json({ images: Array(Number(json.batch_size)).fill(image) });
  }
}

const missing = () => Response.json({ detail: "Not Found" }, { status: 404 });
