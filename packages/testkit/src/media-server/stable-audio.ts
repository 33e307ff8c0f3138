/*
 * Answers sound requests for tests, either at once with a WAV file or as a job whose id then leads
 * to the result. Key, route, `accept` header and form fields are checked in that order before a
 * scripted answer is taken. The three routes share one script, so an entry may meet the start of a
 * job or the fetching of its result.
 */
import { wavFile } from "../media-files.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { type ScriptedAnswer, ScriptedAnswers, unknownField } from "./scripted-answers.ts";

const AT_ONCE = "POST /v2beta/audio/stable-audio-2/text-to-audio";
const AS_JOB = "POST /v2beta/audio/stable-audio/text-to-audio";
/**
 * `url.pathname` keeps the space of the id "job 1" as %20, so the route is written encoded.
 */
const RESULT = "GET /v2beta/audio/results/job%201";

/** Stability's API for music and sound effects. */
export class StableAudio implements MediaService {
  readonly #answers: ScriptedAnswers;

  /** @param answers what its next requests get instead of a sound */
  constructor(answers: readonly ScriptedAnswer[] = []) {
    this.#answers = new ScriptedAnswers(answers);
  }

  answer({ method, url, headers, form }: LoggedMediaRequest): Response {
    const route = `${method} ${url.pathname}`;
    if (headers.get("authorization") !== "Bearer right-key") return failed(401, "Invalid API key");
    if (![AT_ONCE, AS_JOB, RESULT].includes(route)) return failed(404, "No such route");
    const accept = route === AS_JOB ? "application/json" : "audio/*";
    if (headers.get("accept") !== accept) return failed(400, `accept: must be ${accept}`);
    if (form) {
      const unknown = unknownField(form.keys(), "prompt model duration seed output_format");
      if (unknown) return failed(400, `${unknown}: unexpected`);
    }
    const scripted = this.#answers.next();
    if (scripted) return scripted;
    if (route === AS_JOB) return Response.json({ id: "job 1" }, { status: 202 });
    return new Response(new Uint8Array(wavFile(1)), { headers: { "content-type": "audio/wav" } });
  }
}

const failed = (status: number, error: string) => Response.json({ errors: [error] }, { status });
