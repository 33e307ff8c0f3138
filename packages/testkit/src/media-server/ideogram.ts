/*
 * Plays Ideogram's picture routes. A request has to carry the right key, go by POST to a listed
 * path, hold a prompt and use only fields which that path knows, checked in this order. Only one
 * that passes takes a scripted answer or, when none is left, gets the address of a picture.
 */
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { ScriptedAnswers, type ServiceOptions, unknownField } from "./scripted-answers.ts";

const SHARED = "prompt seed num_images";
const THIRD = `${SHARED} aspect_ratio negative_prompt`;
const FOURTH = `${SHARED} rendering_speed resolution`;

/**
 * Paths are matched whole, and each value lists, parted by spaces, the fields that unknownField
 * accepts for that path.
 */
const ROUTES: Readonly<Record<string, string>> = {
  "/v2/image/generate/ideogram-4-5": `${SHARED} quality size background`,
  "/v2/image/precise-edit/ideogram-4-5": `${SHARED} quality image reference_images mask`,
  "/v2/image/generate/ideogram-4": FOURTH,
  "/v2/image/remix/ideogram-4": `${FOURTH} image`,
  "/v2/image/generate/ideogram-3": THIRD,
  "/v2/image/remix/ideogram-3": `${THIRD} image`,
  "/v2/image/inpaint/ideogram-3": `${SHARED} image mask`,
};

const MOST_BESIDE_MASK = 3;

/** Ideogram, which answers with the addresses of its pictures. */
export class Ideogram implements MediaService {
  readonly #apiKey: string;
  readonly #answers: ScriptedAnswers;

  constructor({ apiKey = "right-key", answers }: ServiceOptions = {}) {
    this.#apiKey = apiKey;
    this.#answers = new ScriptedAnswers(answers);
  }

  answer({ method, url, headers, json, form }: LoggedMediaRequest): Response {
    if (headers.get("api-key") !== this.#apiKey) return failed(401, "Invalid API key.");
    const known = ROUTES[url.pathname];
    if (method !== "POST" || known === undefined) return failed(404, "Not found.");
    // Only this route reads JSON.
    const fields = url.pathname.endsWith("/generate/ideogram-4")
      ? Object.keys(json ?? {})
      : [...(form?.keys() ?? [])];
    if (!fields.includes("prompt")) return failed(400, "prompt is required.");
    const unknown = unknownField(fields, known);
    if (unknown) return failed(400, `Unknown field ${unknown}.`);
    // A form gives a name once for each entry, so repeats count: one image and three
    // reference_images make 4, which with a mask is over the limit of 3, while one image and two
    // references make exactly 3 and pass.
    const pictures = fields.filter((name) => name === "image" || name === "reference_images");
    if (fields.includes("mask") && pictures.length > MOST_BESIDE_MASK) {
      return failed(400, `At most ${MOST_BESIDE_MASK} images can be used with a mask.`);
    }
    const data = [
      {
        url: "https://pictures.test/1.png",
        seed: 5,
        prompt: "A tall lighthouse",
        is_image_safe: true,
      },
    ];
    return this.#answers.next() ?? Response.json({ data });
  }
}

const failed = (status: number, error: string) => Response.json({ error }, { status });
