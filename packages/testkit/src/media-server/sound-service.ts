import { wavFile } from "../media-files.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { type ScriptedAnswer, ScriptedAnswers, unknownField } from "./scripted-answers.ts";

/** How one service is spoken to. */
export interface SoundProtocol {
  /** The header with the key, and what stands before it there. */
  readonly key: readonly [header: string, before?: string];
  /** What comes before the paths of its routes. */
  readonly base?: string;
  /** What every request has to say. */
  readonly headers?: Readonly<Record<string, string>>;
  /** By method and path, in which a "*" stands for one name. */
  readonly routes: Readonly<Record<string, SoundRoute>>;
  /** The answer that holds a sound; without this, a file. */
  readonly sound?: () => Response;
}

export interface SoundRoute {
  /** Those that it takes; "*" follows the name of one that it needs. */
  readonly fields?: string;
  /** What is wrong with the values of a request. */
  readonly refusal?: (json: Readonly<Record<string, unknown>>) => string | undefined;
  /** In JSON. Without this, the route makes sounds. */
  readonly answer?: unknown;
}

export interface SoundServiceOptions {
  readonly apiKey?: string;
  /** What comes of the next jobs; afterwards sounds. */
  readonly answers?: readonly ScriptedAnswer[];
  /** What these routes answer instead of the usual. */
  readonly routes?: Readonly<Record<string, unknown>>;
}

/** A service that makes speech, music or sound effects at once. */
export class SoundService implements MediaService {
  readonly #protocol: SoundProtocol;
  readonly #options: SoundServiceOptions;
  readonly #answers: ScriptedAnswers;

  constructor(protocol: SoundProtocol, options: SoundServiceOptions = {}) {
    this.#protocol = protocol;
    this.#options = options;
    this.#answers = new ScriptedAnswers(options.answers);
  }

  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    const { key, base = "", routes, headers: needed = {}, sound = soundFile } = this.#protocol;
    const { apiKey = "right-key", routes: told = {} } = this.#options;
    const [header, before = ""] = key;
    if (headers.get(header) !== before + apiKey) return failed(401, "Invalid API key");
    const missing = Object.entries(needed).find(([name, value]) => headers.get(name) !== value);
    if (missing) return failed(400, `Missing header ${missing[0]}`);
    const path = `${method} ${url.pathname.replace(base, "")}`;
    const [name, route] = Object.entries(routes).find(([each]) => fits(each, path)) ?? [];
    if (name === undefined || !route) return failed(404, `No route ${path}`);
    const complaint = complaintOf(json, route.fields ?? "") ?? route.refusal?.(json);
    if (complaint) return failed(400, complaint);
    const answer = told[name + url.search] ?? told[name] ?? route.answer;
    if (answer !== undefined) return Response.json(answer);
    return this.#answers.next() ?? sound();
  }
}

function fits(route: string, path: string): boolean {
  const [names, asked] = [route.split("/"), path.split("/")];
  return (
    names.length === asked.length && names.every((name, at) => name === "*" || name === asked[at])
  );
}

function complaintOf(json: object, fields: string): string | undefined {
  const missing = /(\S+)\*/g;
  for (const [, name = ""] of fields.matchAll(missing)) {
    if (!Object.hasOwn(json, name)) return `Missing field ${name}`;
  }
  const unknown = unknownField(Object.keys(json), fields.replaceAll("*", ""));
  return unknown && `Unknown field ${unknown}`;
}

const soundFile = () =>
  new Response(new Uint8Array(wavFile(1)), { headers: { "content-type": "audio/wav" } });

const failed = (status: number, message: string) => Response.json({ message }, { status });
