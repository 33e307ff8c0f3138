/** How a job gets on, as SwarmUI tells it over a socket, and what has come of it. */
import { arr, isRecord, num, parseJson, rec, str } from "../../loose-values.ts";
import type { ImageEvent, ImageRequest } from "../media-adapter.ts";
import type { OpenSocket } from "../requests/media-socket.ts";
import { previewEvent } from "./preview-event.ts";
import type { SwarmServer } from "./swarmui-server.ts";

/**
 * One picture or clip that a job has made. The path can also be a whole data URL, and the index is
 * what a later discard is matched against.
 */
export interface FinishedFile {
  readonly path: string;
  readonly index: number;
  readonly seed?: number | undefined;
}

/** Undefined for an entry that names no file. */
export function finished(entry: unknown, position: number): FinishedFile | undefined {
  const outer = rec(entry);
  const inner = rec(outer.image);
  // An entry can be the path itself, a record with the path under "image", or a record whose
  // "image" is a record with its own "image". The metadata and the batch index are looked for at
  // both levels too.
  const path = str(entry) ?? str(outer.image) ?? str(inner.image);
  if (!path) return undefined;
  const metadata = str(outer.metadata) ?? str(inner.metadata) ?? "";
  const { seed } = rec(rec(parseJson(metadata)).sui_image_params);
  const index = indexIn(outer.batch_index ?? inner.batch_index) ?? position;
  return { path, index, seed: num(seed) };
}

/** The server writes it as a number or as a text. */
function indexIn(value: unknown): number | undefined {
  // Number turns a blank text into 0, which would pass for the first picture, so blank text skips
  // that conversion.
  return typeof value === "string" && value.trim() ? num(Number(value)) : num(value);
}

/** Returns undefined when the server was never heard: then the job has to be sent another way. */
export async function* overSocket(
  server: SwarmServer,
  open: OpenSocket,
  request: ImageRequest,
  body: object,
): AsyncGenerator<ImageEvent, readonly FinishedFile[] | undefined, undefined> {
  const { signal } = request;
  // Only the leading "http" is replaced, so "https" becomes "wss".
  const url = `${server.instance.baseUrl.replace(/^http/, "ws")}/API/GenerateText2ImageWS`;
  // A socket that doesn't open gives undefined, unless the signal has fired: then its reason is
  // thrown, and the job isn't sent another way.
  const socket = await open(url, signal).catch(() => signal.throwIfAborted());
  if (!socket) return undefined;
  const job = new SwarmJob(request);
  try {
    socket.send(JSON.stringify(body));
    for await (const message of socket) {
      // Set before the message is parsed, so that an error in the very first message is thrown and
      // doesn't lead to a second job.
      job.isHeard = true;
      const text = typeof message === "string" ? message : new TextDecoder().decode(message);
      const told = server.checked(rec(JSON.parse(text)));
      yield* job.read(told);
      if (told.socket_intention === "close") break;
    }
  } catch (cause) {
    // A failure is swallowed only while nothing has been heard. After that the server has answered
    // for this job, and sending it again could make the pictures twice.
    if (job.isHeard || signal.aborted) throw cause;
  } finally {
    socket.close();
  }
  return job.isHeard ? job.files() : undefined;
}

/**
 * Gathers the state of one job from its messages. Discards can come after the file they mean, so
 * both are kept apart until files() filters them.
 */
class SwarmJob {
  isHeard = false;
  readonly #request: ImageRequest;
  readonly #files: FinishedFile[] = [];
  readonly #discarded = new Set<unknown>();
  #isWaiting = false;
  #fraction = 0;

  constructor(request: ImageRequest) {
    this.#request = request;
  }

  files(): FinishedFile[] {
    return this.#files.filter(({ index }) => !this.#discarded.has(index));
  }

  *read(told: Readonly<Record<string, unknown>>): Generator<ImageEvent, void, undefined> {
    if (isRecord(told.status)) {
      const { loading_models, waiting_backends } = told.status;
      const isWaiting = [loading_models, waiting_backends].some((count) => (num(count) ?? 0) > 0);
      // Told only when the waiting begins: counts of 1, 1 and 0 in a row give one event.
      if (isWaiting && !this.#isWaiting) yield { type: "loading" };
      this.#isWaiting = isWaiting;
    }
    if (isRecord(told.gen_progress)) yield* this.#progress(told.gen_progress);
    const file = told.image === undefined ? undefined : finished(told, this.#files.length);
    if (file) this.#files.push(file);
    for (const index of arr(told.discard_indices)) this.#discarded.add(index);
  }

  *#progress(told: Readonly<Record<string, unknown>>): Generator<ImageEvent, void, undefined> {
    const { count } = this.#request;
    // An index beyond the job counts as its last picture: 5 in a job of 2 becomes 1.
    const batch = Math.min(indexIn(told.batch_index) ?? 0, count - 1);
    const fraction = (batch + Math.min(num(told.overall_percent) ?? 0, 1)) / count;
    // Progress never goes back. With a count of 2, half of the first picture gives (0 + 0.5) / 2 =
    // 0.25, and a later 0.2 gives 0.1 and is dropped. A preview in the same message is still sent.
    if (fraction > this.#fraction) {
      this.#fraction = fraction;
      yield { type: "progress", fraction, ...this.#steps(num(told.current_percent) ?? 0) };
    }
    const [, mime, data = ""] = /^data:([^,;]+);base64,(.*)$/s.exec(str(told.preview) ?? "") ?? [];
    const preview = data && previewEvent(data, mime);
    if (preview) yield preview;
  }

  /** Only where all of the work is steps of one sampling. */
  #steps(part: number): { readonly step?: number; readonly steps?: number } {
    const { tuning, references, video } = this.#request;
    const { steps } = tuning;
    if (!steps || part <= 0 || references.length > 0 || video) return {};
    // Half of 8 steps is step 4.
    return { step: Math.round(part * steps), steps };
  }
}
