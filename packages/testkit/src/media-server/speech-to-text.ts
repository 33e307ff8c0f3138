import type { WebSocket } from "ws";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";

/** One recording that a service was sent. */
export interface Recording {
  readonly seconds: number;
  readonly pcm: Buffer;
  readonly request: LoggedMediaRequest;
}

type Transcript = string | Response;

/**
 * The services that turn recordings into text, each at its own path: OpenAI and the servers that
 * speak like it, ElevenLabs, Deepgram. Over a WebSocket it is Mistral's, which hears a word in each
 * half second of sound.
 */
export class SpeechToText implements MediaService {
  readonly recordings: Recording[] = [];
  /** What the next WebSocket is sent after its session began, in place of the usual. */
  readonly surprises: object[] = [];
  /** What was sent over WebSockets. */
  readonly messages: Record<string, unknown>[] = [];
  readonly #transcribe: (recording: Recording) => Transcript | Promise<Transcript>;

  constructor(transcribe: (recording: Recording) => Transcript | Promise<Transcript> = () => "") {
    this.#transcribe = transcribe;
  }

  async answer(request: LoggedMediaRequest): Promise<Response> {
    const { method, url } = request;
    const route = method === "POST" ? ROUTES[url.pathname] : undefined;
    if (!route) return new Response("Not Found", { status: 404 });
    const pcm = soundOf(await route.file(request));
    if (!pcm || !route.model(request)) {
      return Response.json({ error: { message: "Invalid file format." } }, { status: 400 });
    }
    const recording = { seconds: pcm.length / BYTES_PER_SECOND, pcm, request };
    this.recordings.push(recording);
    const text = await this.#transcribe(recording);
    return typeof text === "string" ? Response.json(route.answer(text)) : text;
  }

  connected(socket: WebSocket, url: URL): void {
    if (url.pathname !== "/v1/audio/transcriptions/realtime" || !url.searchParams.get("model")) {
      socket.close(1008, "Unknown model");
      return;
    }
    const send = (message: object) => socket.send(JSON.stringify(message));
    let isReady = false;
    let bytes = 0;
    let words = 0;
    const text = () => WORDS.slice(0, words).join("");
    socket.on("message", (data) => {
      const message = JSON.parse(String(data));
      this.messages.push(message);
      switch (message.type) {
        case "session.update":
          // Sound that comes before the answer would be heard in the wrong format.
          setTimeout(() => {
            isReady = true;
            send({ type: "session.updated" });
            for (const surprise of this.surprises.splice(0)) send(surprise);
          }, 20);
          return;
        case "input_audio.append":
          if (!isReady) return send({ type: "error", error: { message: "No audio format yet" } });
          bytes += Buffer.from(message.audio, "base64").length;
          while (words < WORDS.length && words < Math.floor((2 * bytes) / BYTES_PER_SECOND)) {
            send({ type: "transcription.text.delta", text: WORDS[words] });
            words += 1;
          }
          return;
        case "input_audio.end":
          send({ type: "transcription.done", text: text() });
          socket.close();
      }
    });
    send({ type: "session.created" });
  }
}

const BYTES_PER_SECOND = 32_000;
const WORDS = [" The", " quick", " brown", " fox", " jumps", " over", " the", " dog."];

interface Route {
  file(request: LoggedMediaRequest): Promise<Uint8Array | undefined>;
  model(request: LoggedMediaRequest): unknown;
  answer(text: string): object;
}

const fileInForm: Route["file"] = async ({ form }) => {
  const file = form?.get("file");
  return file instanceof File ? file.bytes() : undefined;
};

const ROUTES: Readonly<Record<string, Route>> = {
  "/v1/audio/transcriptions": {
    file: fileInForm,
    model: ({ form }) => form?.get("model"),
    answer: (text) => ({ text }),
  },
  "/v1/speech-to-text": {
    file: fileInForm,
    model: ({ form }) => form?.get("model_id"),
    answer: (text) => ({ text, language_code: "eng" }),
  },
  "/v1/listen": {
    file: async ({ body, headers }) =>
      headers.get("content-type") === "audio/wav" ? body : undefined,
    model: ({ url }) => url.searchParams.get("model"),
    answer: (transcript) => ({ results: { channels: [{ alternatives: [{ transcript }] }] } }),
  },
};

/** The samples of a WAV file with one channel of 16 kHz in 16 bits; undefined for other files. */
function soundOf(file: Uint8Array | undefined): Buffer | undefined {
  if (!file || file.length < 44) return undefined;
  const wav = Buffer.from(file);
  const isWave =
    wav.toString("latin1", 0, 4) === "RIFF" &&
    wav.readUInt32LE(4) === wav.length - 8 &&
    wav.toString("latin1", 8, 16) === "WAVEfmt " &&
    wav.readUInt32LE(20) === 0x1_0001 &&
    wav.readUInt32LE(24) === 16_000 &&
    wav.readUInt32LE(28) === BYTES_PER_SECOND &&
    wav.readUInt32LE(32) === 0x10_0002 &&
    wav.readUInt32LE(40) === wav.length - 44;
  return isWave ? wav.subarray(44) : undefined;
}
