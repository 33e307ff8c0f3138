/*
 * Stands in for a service whose models make pictures in a conversation and hand them over as
 * files. A request first has to show the key, then its method and path choose what happens. A
 * conversation is answered with the id of a file, which the caller then fetches by a second
 * request. Scripted answers and scripted files are two separate queues, each used up from the
 * front, and once a queue is empty the usual answer or a made picture follows.
 */
import { madePng } from "./made-png.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { type ScriptedAnswer, ScriptedAnswers, unknownField } from "./scripted-answers.ts";

export interface MistralImagesOptions {
  readonly apiKey?: string;
  readonly answers?: readonly ScriptedAnswer[];
  /** What comes of each request for a file: a failed status, or its content. Afterwards a picture. */
  readonly files?: readonly (number | string)[];
  /** Whether a model may be made to call its tool. */
  readonly forcesTools?: boolean;
}

const FIELDS = "model inputs instructions tools completion_args stream store";

/** Mistral's conversations, whose models make pictures by a tool. */
export class MistralImages implements MediaService {
  /**
   * A request without exactly this key gets a 401 before its route is looked at, so it uses up
   * nothing from the queues.
   */
  readonly #apiKey: string;
  readonly #answers: ScriptedAnswers;
  readonly #files: (number | string)[];
  readonly #forcesTools: boolean;

  constructor(options: MistralImagesOptions = {}) {
    const { apiKey = "right-key", answers, files = [], forcesTools = true } = options;
    this.#apiKey = apiKey;
    this.#answers = new ScriptedAnswers(answers);
    // The copy is needed because each fetch removes an entry, which would otherwise empty the
    // caller's own array.
    this.#files = [...files];
    this.#forcesTools = forcesTools;
  }

  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    if (headers.get("authorization") !== `Bearer ${this.#apiKey}`) {
      return Response.json({ detail: "Unauthorized" }, { status: 401 });
    }
    const route = `${method} ${url.pathname}`;
    if (route === "GET /v1/models") return Response.json({ data: [] });
    // The id in the path only has to have the right form. Which file comes back depends on the
    // order of the fetches, not on the id.
    if (/^GET \/v1\/files\/[\w-]+\/content$/.test(route)) return this.#file();
    if (route !== "POST /v1/conversations")
      return failed(404, "no Route matched with those values");
    // The fields are checked before the next scripted answer is taken, so a refused request leaves
    // the script as it was.
    const unknown = unknownField(Object.keys(json), FIELDS);
    if (unknown) return invalid(unknown, "Extra inputs are not permitted");
    // The mere presence of completion_args is refused here, whatever it holds.
    if ("completion_args" in json && !this.#forcesTools) {
      return invalid("completion_args.tool_choice", "Input should be 'auto'");
    }
    return this.#answers.next() ?? Response.json(conversation(["file-1"]));
  }

  #file(): Response {
    // Only a missing entry is replaced by a picture of 8 by 8. A number such as 503 becomes a
    // failure with that status, and a string becomes the body as it is.
    const file = this.#files.shift() ?? madePng(8, 8);
    return typeof file === "number" ? failed(file, "Try later") : new Response(file);
  }
}

/** The answer of a model that called its tool. */
export function conversation(fileIds: readonly string[], words = "") {
  const files = fileIds.map((file_id) => ({
    type: "tool_file",
    tool: "image_generation",
    file_id,
  }));
  // The text part comes first even when it is empty, so a reader has to pick out the files by
  // their type and not by position.
  const content = [{ type: "text", text: words }, ...files];
  return {
    object: "conversation.response",
    outputs: [
      { type: "tool.execution", name: "image_generation" },
      { type: "message.output", role: "assistant", content },
    ],
    usage: { prompt_tokens: 120, completion_tokens: 40, total_tokens: 160 },
  };
}

function invalid(where: string, msg: string): Response {
  // The dotted path becomes a list below "body": "completion_args.tool_choice" gives ["body",
  // "completion_args", "tool_choice"].
  const detail = [{ type: "invalid", loc: ["body", ...where.split(".")], msg }];
  return Response.json({ detail }, { status: 422 });
}

function failed(status: number, message: string): Response {
  return Response.json({ object: "error", message, type: "error", code: status }, { status });
}
