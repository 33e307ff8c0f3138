/*
 * Answers picture requests for tests. A request passes the key check, the account route, the route
 * table and the form check in that order, and the first that fails decides the refusal. The table
 * gives for each path the form fields it takes, as names with spaces between them. Scripted
 * answers are taken only after these checks, so a refused request uses none up.
 */
import { madePng } from "./made-png.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { ScriptedAnswers, type ServiceOptions, unknownField } from "./scripted-answers.ts";

const SHARED = "prompt negative_prompt seed output_format aspect_ratio";

const ROUTES: Readonly<Record<string, string>> = {
  "/v2beta/stable-image/generate/ultra": `${SHARED} image strength`,
  "/v2beta/stable-image/generate/core": SHARED,
  "/v2beta/stable-image/generate/sd3": `${SHARED} model mode image strength`,
  "/v2beta/stable-image/edit/inpaint": "prompt negative_prompt seed output_format image mask",
};

/** Stability's API for pictures. */
export class Stability implements MediaService {
  readonly #apiKey: string;
  readonly #answers: ScriptedAnswers;

  constructor({ apiKey = "right-key", answers }: ServiceOptions = {}) {
    this.#apiKey = apiKey;
    this.#answers = new ScriptedAnswers(answers);
  }

  answer({ method, url, headers, form }: LoggedMediaRequest): Response {
    if (headers.get("authorization") !== `Bearer ${this.#apiKey}`) {
      return failed(401, "unauthorized", "Invalid or missing API key");
    }
    // This stands before the route check below, which would refuse it as a GET.
    if (method === "GET" && url.pathname === "/v1/user/account") return Response.json({ id: "u" });
    const known = ROUTES[url.pathname];
    if (method !== "POST" || known === undefined) return failed(404, "not_found", "No such route");
    const complaint = complaintOf(form, known);
    if (complaint) return failed(400, "bad_request", complaint);
    const image = madePng(8, 8).toString("base64");
    return this.#answers.next() ?? Response.json({ image, finish_reason: "SUCCESS", seed: 7 });
  }
}

/**
 * An image changes the rules: it forbids `aspect_ratio` and needs a `mask` or `strength` beside
 * it. Unknown fields are looked for first, so an image sent to the `core` path, whose list has
 * none, is refused as unexpected and doesn't reach those rules.
 */
function complaintOf(form: FormData | undefined, known: string): string | undefined {
  if (!form?.get("prompt")) return "prompt: required";
  const unknown = unknownField(form.keys(), known);
  if (unknown) return `${unknown}: unexpected`;
  if (!form.has("image")) return undefined;
  if (form.has("aspect_ratio")) return "aspect_ratio: not allowed with an image";
  return form.has("mask") || form.has("strength") ? undefined : "strength: required with an image";
}

function failed(status: number, name: string, error: string): Response {
  return Response.json({ id: "1", name, errors: [error] }, { status });
}
