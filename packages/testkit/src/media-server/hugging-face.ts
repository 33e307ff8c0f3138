/*
 * Plays the router of Hugging Face, through which several services are asked for pictures, and the
 * list of models beside it. The list and the mapping of each model are open; whatever comes after
 * them needs the key. A POST is matched to a path, checked for unknown fields and given a scripted
 * answer or else a result in the shape of the service that the path names first. GETs serve fal's
 * queue, where a job started there is followed to its picture.
 */
import { madePng } from "./made-png.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { type ScriptedAnswer, ScriptedAnswers, unknownField } from "./scripted-answers.ts";

export interface HuggingFaceOptions {
  readonly apiKey?: string;
  /** By model: which services run it, and what they call it. */
  readonly mappings?: Readonly<Record<string, object>>;
  readonly answers?: readonly ScriptedAnswer[];
  /** What the next looks at a job in fal's queue show; afterwards it's done. */
  readonly looks?: readonly ScriptedAnswer[];
}

const LIVE = { status: "live", providerId: "painter" };
const SETTINGS = "width height negative_prompt seed num_inference_steps guidance_scale";

/**
 * Each path stands with the field names allowed at the top of its body. Where [^:]+ is used the
 * model can't hold a colon, so /hf-inference/models/maker/painter:fast gets a 404.
 */
const ROUTES: readonly (readonly [path: RegExp, fields: string])[] = [
  [/^\/hf-inference\/models\/[^:]+$/, "inputs parameters"],
  [
    /^\/(?:together|nscale)\/v1\/images\/generations$/,
    "model prompt response_format width height negative_prompt seed steps",
  ],
  [/^\/replicate\/v1\/models\/[\w.-]+\/[\w.-]+\/predictions$/, "input"],
  [/^\/replicate\/v1\/predictions$/, "input version"],
  [/^\/fal-ai\/[^:]+$/, `prompt image_size ${SETTINGS}`],
];

/** The router of Hugging Face, and the public list of its models. */
export class HuggingFace implements MediaService {
  readonly #apiKey: string;
  readonly #mappings: Readonly<Record<string, object>>;
  readonly #answers: ScriptedAnswers;
  readonly #looks: ScriptedAnswers;

  constructor(options: HuggingFaceOptions = {}) {
    const { apiKey = "right-key", answers, looks } = options;
    this.#apiKey = apiKey;
    this.#mappings = options.mappings ?? { "maker/painter": { "hf-inference": LIVE } };
    this.#answers = new ScriptedAnswers(answers);
    this.#looks = new ScriptedAnswers(looks);
  }

  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    const { pathname } = url;
    if (pathname === "/api/models") {
      return Response.json(Object.keys(this.#mappings).map((id) => ({ id })));
    }
    if (pathname.startsWith("/api/models/")) {
      const inferenceProviderMapping = this.#mappings[pathname.slice("/api/models/".length)];
      // A model with an empty mapping is still found, since {} is truthy; only an unlisted one
      // gets the 404.
      return inferenceProviderMapping
        ? Response.json({ inferenceProviderMapping })
        : failed(404, "Repository not found");
    }
    if (headers.get("authorization") !== `Bearer ${this.#apiKey}`) {
      return failed(401, "Invalid username or password.");
    }
    if (method === "GET") return this.#queued(url);
    const [, fields] = ROUTES.find(([path]) => path.test(pathname)) ?? [];
    if (fields === undefined) return failed(404, "Not Found");
    const unknown = unknownField(Object.keys(json), fields);
    if (unknown) return failed(422, `Unknown field ${unknown}`);
    return this.#answers.next() ?? this.#made(pathname);
  }

  #made(path: string): Response {
    const png = madePng(8, 8);
    // The path /fal-ai/painter splits into an empty text, fal-ai and painter, so the second piece
    // is the service. After the check against ROUTES the default can only be together or nscale,
    // which share one shape.
    const [, provider] = path.split("/");
    switch (provider) {
      case "hf-inference":
        return new Response(new Uint8Array(png), { headers: { "content-type": "image/png" } });
      case "replicate":
        return Response.json({ status: "succeeded", output: ["https://replicate.delivery/1.png"] });
      case "fal-ai":
        // Only an address is given; the picture is fetched later through the queue, under
        // /fal-ai/painter and with _subdomain=queue in the query.
        return Response.json({ response_url: "https://queue.fal.run/painter/requests/1" });
      default:
        return Response.json({ data: [{ b64_json: png.toString("base64") }] });
    }
  }

  #queued({ pathname, searchParams }: URL): Response {
    if (pathname === "/v1/models") return Response.json({ data: [] });
    if (searchParams.get("_subdomain") === "queue") {
      // The scripted looks govern this route alone; the result below is there at once, even while
      // looks are left.
      if (pathname === "/fal-ai/painter/requests/1/status") {
        return this.#looks.next() ?? Response.json({ status: "COMPLETED" });
      }
      if (pathname === "/fal-ai/painter/requests/1") {
        return Response.json({ images: [{ url: "https://v3.fal.media/1.png" }] });
      }
    }
    return failed(404, "Not Found");
  }
}

const failed = (status: number, error: string) => Response.json({ error }, { status });
