/*
 * Answers calls that invoke a model, with the next scripted answer or, when there is none, with
 * one picture of 8 by 8. Credentials are checked first, then the route, then the fields of the
 * body, so a refused request uses up no scripted answer.
 */
import { madePng } from "./made-png.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { ScriptedAnswers, type ServiceOptions, unknownField } from "./scripted-answers.ts";

const FIELDS = "prompt output_format negative_prompt seed aspect_ratio mode image strength mask";

/** Amazon Bedrock with Stability's models. It doesn't check signatures. */
export class Bedrock implements MediaService {
  readonly #apiKey: string;
  readonly #answers: ScriptedAnswers;

  constructor({ apiKey = "right-key", answers }: ServiceOptions = {}) {
    this.#apiKey = apiKey;
    this.#answers = new ScriptedAnswers(answers);
  }

  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    const auth = headers.get("authorization") ?? "";
    // For a signed request, the scheme's name and a date header are enough. Any other request
    // needs the exact bearer key.
    const isSigned = auth.startsWith("AWS4-HMAC-SHA256 ") && headers.has("x-amz-date");
    if (!isSigned && auth !== `Bearer ${this.#apiKey}`) {
      return failed(403, "The security token included in the request is invalid.");
    }
    // The colon before the model's version has to arrive escaped: "/model/a.b-v1%3A0/invoke"
    // passes, while the same path with a plain ":" gets the 404.
    if (method !== "POST" || !/^\/model\/[\w.-]+%3A\d\/invoke$/.test(url.pathname)) {
      return failed(404, "Unable to determine service/operation name to be authorized");
    }
    const unknown = unknownField(Object.keys(json), FIELDS);
    if (unknown) return failed(400, `extraneous key [${unknown}] is not permitted`);
    const images = [madePng(8, 8).toString("base64")];
    return this.#answers.next() ?? Response.json({ seeds: [9], finish_reasons: [null], images });
  }
}

const failed = (status: number, message: string) => Response.json({ message }, { status });
