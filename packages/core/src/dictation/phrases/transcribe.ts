/*
 * Sends one recording to a speech-to-text service and answers its trimmed text. A table turns the
 * request into the path, key header and body that the dialect wants, while sending, reading and
 * refusing are shared by all dialects. A refusal by the service becomes a `TranscribeError` with
 * its status, which the phrase engine uses to decide whether and when to try again. Text from a
 * failure passes through `redact` before it enters a message, as people read it.
 */
import { arr, parseJson, rec, str } from "../../loose-values.ts";
import { type FormField, multipart } from "../../media/requests/multipart.ts";
import { messageOf } from "../../message-of.ts";
import { apiUrl } from "../../providers/http/api-url.ts";
import { redact } from "../../providers/redact.ts";
import { TranscribeError } from "./transcribe-error.ts";

export type BatchDialect = "openai" | "elevenlabs" | "deepgram";

export interface TranscribeRequest {
  readonly dialect: BatchDialect;
  readonly baseUrl: string;
  readonly apiKey?: string | undefined;
  /** The provider's own. */
  readonly headers: Readonly<Record<string, string>>;
  readonly model: string;
  /** The provider's, for messages. */
  readonly name: string;
  readonly wav: Buffer<ArrayBuffer>;
  /** Two letters; without it the service finds out. */
  readonly language?: string | undefined;
  /** What was said before. */
  readonly before: string;
  /** Words to expect. */
  readonly hints: readonly string[];
  readonly fetch: typeof fetch;
  readonly signal: AbortSignal;
}

/** The text of one recording. */
export async function transcribe(request: TranscribeRequest): Promise<string> {
  const { dialect, baseUrl, apiKey, name, signal } = request;
  const { path, keyHeader, contentType, body } = DIALECTS[dialect](request);
  const [header, prefix] = keyHeader;
  // Later entries win over earlier ones of the same spelling, so the key and the content type
  // replace what the provider's headers say. Without a key its header is left out.
  const headers = {
    ...request.headers,
    ...(apiKey && { [header]: prefix + apiKey }),
    "Content-Type": contentType,
  };
  const init = { method: "POST", headers, body, signal };
  const answer = await request.fetch(apiUrl(baseUrl, path), init).catch((error) => {
    // A key that can't be sent stands in the failure, which whoever dictates reads.
    throw new Error(redact(messageOf(error), request), { cause: error });
  });
  // Read before the status is checked, because a refusal may quote the body.
  const text = await answer.text();
  // Redacted while still whole: `refusal` cuts the detail to 200 characters, and half a key would
  // no longer be recognised.
  if (!answer.ok) throw refusal(answer, redact(text, request), name);
  if (!answer.headers.get("content-type")?.includes("json")) return text.trim();
  const transcript = transcriptIn(parseJson(text), dialect);
  // A plain error has no status, so the phrase engine treats it as one that may pass and tries up
  // to three more times.
  if (transcript === undefined) throw new Error(`${name} answered without a transcript.`);
  return transcript.trim();
}

interface DialectRequest {
  readonly path: string;
  /** Its name, and what stands before the key. */
  readonly keyHeader: readonly [name: string, prefix: string];
  readonly contentType: string;
  readonly body: Uint8Array<ArrayBuffer>;
}

/**
 * The record type demands an entry for each dialect, so a new one doesn't compile until its
 * request is described here.
 */
const DIALECTS: Readonly<Record<BatchDialect, (request: TranscribeRequest) => DialectRequest>> = {
  openai: (request) => {
    const { model, language } = request;
    const prompt = promptOf(request);
    return {
      path: "/v1/audio/transcriptions",
      keyHeader: ["Authorization", "Bearer "],
      ...multipart([
        { name: "model", value: model },
        fileOf(request),
        { name: "response_format", value: "json" },
        ...(language ? [{ name: "language", value: language }] : []),
        ...(prompt ? [{ name: "prompt", value: prompt }] : []),
      ]),
    };
  },

  // This form carries neither hints nor the text before.
  elevenlabs: (request) => {
    const { model, language } = request;
    return {
      path: "/v1/speech-to-text",
      keyHeader: ["xi-api-key", ""],
      ...multipart([
        { name: "model_id", value: model },
        fileOf(request),
        { name: "tag_audio_events", value: "false" },
        ...(language ? [{ name: "language_code", value: language }] : []),
      ]),
    };
  },

  // The recording itself is the body, so all options travel in the query.
  deepgram: ({ model, language, hints, wav }) => {
    const query = new URLSearchParams({ model, smart_format: "true", punctuate: "true" });
    if (language) query.set("language", language);
    else query.set("detect_language", "true");
    // `append` keeps every hint, where `set` would leave only the last.
    for (const hint of hints.slice(0, 20)) query.append("keyterm", hint);
    return {
      path: `/v1/listen?${query}`,
      keyHeader: ["Authorization", "Token "],
      contentType: "audio/wav",
      body: wav,
    };
  },
};

function fileOf({ wav }: TranscribeRequest): FormField {
  return { name: "file", filename: "speech.wav", mime: "audio/wav", bytes: wav };
}

/** Whisper goes on from its prompt, and spells as it does. */
function promptOf({ hints, before }: TranscribeRequest): string {
  const words = hints.length > 0 ? `${hints.join(", ")}. ` : "";
  // Cut from the front, so the words nearest to the recording stay and hints go first. With 600
  // characters of hints and 400 of earlier text, the first 200 characters of the hints are lost.
  return (words + before).slice(-800);
}

/**
 * Deepgram's text lies in the first alternative of the first channel, the others' at the top. An
 * empty string is a transcript too: only `undefined` counts as none.
 */
function transcriptIn(answer: unknown, dialect: BatchDialect): string | undefined {
  if (dialect !== "deepgram") return str(rec(answer).text);
  const [channel] = arr(rec(rec(answer).results).channels);
  const [alternative] = arr(rec(channel).alternatives);
  return str(rec(alternative).transcript);
}

/**
 * The status is kept beside the message because callers choose by it: 429 and 500 upwards are
 * tried longer than the rest.
 */
function refusal({ status, headers }: Response, text: string, name: string): TranscribeError {
  const because = (message: string, retryAfterMs?: number) =>
    new TranscribeError(`${name} ${message}`, status, retryAfterMs);
  switch (status) {
    case 401:
    case 403:
      return because(`refused the key (${status}).`);
    case 404:
      return because(
        "has no speech-to-text here (404). Choose another service in Settings › General › Dictation.",
      );
    case 429: {
      const message = "is rate-limiting dictation (429). Try again in a moment.";
      // A missing header gives 0 and a date gives NaN. Neither counts as told, so the caller picks
      // its own pause. A header of 30 gives 30,000 ms, held to 10,000.
      const seconds = Number(headers.get("retry-after"));
      const isTold = Number.isFinite(seconds) && seconds > 0;
      return because(message, isTold ? Math.min(seconds * 1000, 10_000) : undefined);
    }
    default: {
      // Whitespace is folded first, so the 200 characters aren't spent on indentation.
      const detail = onOneLine(detailIn(text)).slice(0, 200);
      return because(`couldn’t transcribe (${status})${detail ? `: ${detail}` : "."}`);
    }
  }
}

const onOneLine = (text: string) => text.replace(/\s+/g, " ").trim();

/**
 * A body that isn't JSON is its own detail. JSON without one of these fields gives an empty text,
 * and the message then ends after the status.
 */
function detailIn(text: string): string {
  const answer = parseJson(text);
  if (answer === undefined) return text;
  const { error, message, detail } = rec(answer);
  return str(error) ?? str(rec(error).message) ?? str(message) ?? str(detail) ?? "";
}
