/** What services that make sounds answer: a file, raw sound, or JSON that holds one of them. */
import { isRecord, str } from "../../loose-values.ts";
import type {
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
  MediaResult,
} from "../media-adapter.ts";
import { readBody } from "../requests/fetch-guarded.ts";
import { bytesOfBase64 } from "../requests/result-bytes.ts";
import { failureOf, noImage } from "../requests/service-answers.ts";

type SoundEvent = Extract<MediaResult, { type: "audio" }>;
type Events = AsyncGenerator<ImageEvent, void, undefined>;

/** One job of a service that answers with the sound itself. */
export async function* sendForSound(
  instance: ImageInstance,
  { fetch }: Pick<ImageAdapterDeps, "fetch">,
  { signal }: Pick<ImageRequest, "signal">,
  url: string,
  { headers, body }: { readonly headers: Readonly<Record<string, string>>; readonly body: object },
): Events {
  const response = await fetch(url, {
    method: "POST",
    headers,
    body: JSON.stringify(body),
    signal,
  });
  if (response.ok) yield* soundResult(instance, response);
  else yield await failureOf(instance, response);
}

/** The sound in an answer, and the end of its job. */
export async function* soundResult(
  instance: ImageInstance,
  response: Response,
  missing = "its answer had no sound",
): Events {
  const sound = await soundFrom(response);
  if (sound) {
    yield sound;
    yield { type: "finish", reason: "done" };
  } else {
    yield noImage(instance, missing);
  }
}

const RAW_TYPES: readonly string[] = ["audio/pcm", "audio/l16", "audio/raw"];
const USUAL_RATE = "24000";

/** Undefined when there is no sound in it. */
export async function soundFrom(response: Response): Promise<SoundEvent | undefined> {
  const header = response.headers.get("content-type") ?? "";
  const type = header.replace(/;.*$/s, "").trim().toLowerCase();
  const bytes = await readBody(response, "sound");
  const isJson = type === "application/json" || type.endsWith("+json");
  if (isJson || (type.startsWith("text/") && bytes[0] === "{".charCodeAt(0))) {
    const text = base64Sound(JSON.parse(new TextDecoder().decode(bytes)));
    return text === undefined ? undefined : { type: "audio", bytes: bytesOfBase64(text) };
  }
  if (bytes.length === 0) return undefined;
  if (!RAW_TYPES.includes(type)) return { type: "audio", bytes };
  const [, rate = USUAL_RATE] = /rate=(\d+)/i.exec(header) ?? [];
  return { type: "audio", bytes, mime: rawSound(rate) };
}

/** By this type raw 16-bit sound is known, which no player reads as it is. */
export const rawSound = (rate: string | number) => `audio/L16;rate=${rate}`;

const BASE64_FIELDS = [
  "audio_data",
  "audio",
  "audioContent",
  "audio_base64",
  "data",
  "b64",
  "b64_json",
];
/** Shorter texts under such names are ids or formats. */
const SHORTEST_SOUND = 17;

function base64Sound(answer: unknown): string | undefined {
  if (!isRecord(answer)) return undefined;
  for (const name of BASE64_FIELDS) {
    const text = str(answer[name]);
    const found =
      text !== undefined && text.length >= SHORTEST_SOUND
        ? text.replace(/^data:[^,]*;base64,/, "")
        : base64Sound(answer[name]);
    if (found !== undefined) return found;
  }
  return undefined;
}
