/*
 * Sends the sound of one dictation over a WebSocket and collects the words that come back. `open`
 * connects, waits for `session.created` and sends the settings; what `write` and `finish` send
 * before `session.updated` is held, and then follows in order. Deltas grow one text, which goes to
 * `onText` whole. The session ends once, through `#end`: by `abort`, the service's last message, a
 * timeout, an error or a closed connection, and only what comes first counts.
 */
import { after } from "../../after.ts";
import { systemClock } from "../../clock.ts";
import { parseJson, rec, str } from "../../loose-values.ts";
import { messageOf } from "../../message-of.ts";
import { apiUrl } from "../../providers/http/api-url.ts";
import { redact } from "../../providers/redact.ts";
import type { SpeechEngine, SpeechEvents } from "../speech-engine.ts";
import { type ConnectSocket, connectWebSocket, type TextSocket } from "./connect-websocket.ts";

export interface RealtimeOptions extends SpeechEvents {
  readonly baseUrl: string;
  readonly apiKey?: string | undefined;
  /** The provider's own. */
  readonly headers: Readonly<Record<string, string>>;
  readonly model: string;
  /** Two letters; without it the service finds out. */
  readonly language?: string | undefined;
  /** Words to expect. */
  readonly hints: readonly string[];
  /** The provider's, for messages. */
  readonly name: string;
  readonly connect?: ConnectSocket | undefined;
  /** How long the service may take to begin, and to end. */
  readonly timeoutMs?: number;
}

/** Dictation with a service that hears the sound as it comes, and answers words at once. */
export async function openMistralRealtime(options: RealtimeOptions): Promise<SpeechEngine> {
  const engine = new MistralRealtime(options);
  await engine.open();
  return engine;
}

const TIMEOUT_MS = 15_000;

class MistralRealtime implements SpeechEngine {
  readonly #options: RealtimeOptions;
  readonly #timeoutMs: number;
  readonly #connection = new AbortController();
  #socket: TextSocket | undefined;
  /** Settled when the service has begun its session, or never will. */
  readonly #opening = Promise.withResolvers<void>();
  #isStarted = false;
  /** What waits until the service has taken the session's settings; null from then on. */
  #held: object[] | null = [];
  #isOver = false;
  #text = "";
  readonly #ending = Promise.withResolvers<string>();
  /**
   * Set by the first `finish`; from then on `write` drops sound, and a closed connection counts as
   * the end, not as a failure.
   */
  #final: Promise<string> | undefined;

  constructor(options: RealtimeOptions) {
    this.#options = options;
    this.#timeoutMs = options.timeoutMs ?? TIMEOUT_MS;
    // Either may fail while nobody waits for it.
    this.#opening.promise.catch(() => {});
    this.#ending.promise.catch(() => {});
  }

  async open(): Promise<void> {
    const { name, language, hints } = this.#options;
    this.#socket = await this.#connect();
    // Counts from when `connect` has answered. A `session.created` that came earlier isn't lost,
    // as `#opening` is then already resolved.
    const stopWaiting = after(systemClock, this.#timeoutMs, () =>
      this.#failed(`${name} didn’t start a transcription session.`),
    );
    await this.#opening.promise.finally(stopWaiting);
    const session = {
      audio_format: { encoding: "pcm_s16le", sample_rate: 16_000 },
      target_streaming_delay_ms: 480,
      ...(language && { language }),
      ...(hints.length > 0 && { context_bias: hints }),
    };
    // Sent past `#send`, which would hold it until `session.updated` and so keep back the very
    // settings that the service has to take.
    this.#socket.send(JSON.stringify({ type: "session.update", session }));
  }

  write(pcm: Buffer): void {
    if (this.#isOver || this.#final) return;
    this.#send({ type: "input_audio.append", audio: pcm.toString("base64") });
  }

  finish(): Promise<string> {
    this.#final ??= this.#finish();
    return this.#final;
  }

  /**
   * Serves as the orderly end too: a `finish` that is waiting gets the text so far, and `onError`
   * isn't called.
   */
  abort(): void {
    this.#end(() => this.#ending.resolve(this.#text));
  }

  async #finish(): Promise<string> {
    // An engine that has already ended, even by a failure, answers the words it has and doesn't
    // wait.
    if (this.#isOver) return this.#text;
    this.#send({ type: "input_audio.end" });
    // When the time runs out, `#ending` resolves with the words so far, so a silent service
    // doesn't lose them.
    const stopWaiting = after(systemClock, this.#timeoutMs, () => this.abort());
    return this.#ending.promise.finally(stopWaiting);
  }

  async #connect(): Promise<TextSocket> {
    const { baseUrl, apiKey, headers, model, name, connect = connectWebSocket } = this.#options;
    // `https` becomes `wss` too, as only the first four letters are replaced.
    const address = apiUrl(baseUrl, "/v1/audio/transcriptions/realtime").replace(/^http/i, "ws");
    const handlers = {
      onMessage: (text: string) => this.#received(rec(parseJson(text))),
      onClose: (code: number, reason: string) => this.#closed(code, reason),
    };
    try {
      return await connect(
        `${address}?model=${encodeURIComponent(model)}`,
        { ...headers, ...(apiKey && { Authorization: `Bearer ${apiKey}` }) },
        handlers,
        this.#connection.signal,
      );
    } catch (error) {
      const message = messageOf(error);
      throw new Error(message ? `${name}: ${message}` : `${name} couldn’t be reached.`);
    }
  }

  #send(message: object): void {
    if (this.#held) this.#held.push(message);
    else this.#socket?.send(JSON.stringify(message));
  }

  #received(message: Record<string, unknown>): void {
    if (this.#isOver) return;
    switch (message.type) {
      case "session.created":
        this.#isStarted = true;
        this.#opening.resolve();
        return;
      case "session.updated": {
        const held = this.#held ?? [];
        // Must be null before the loop: otherwise `#send` would put each message back into the
        // list being walked, which would never end.
        this.#held = null;
        for (const each of held) this.#send(each);
        return;
      }
      case "transcription.text.delta": {
        const delta = str(message.text);
        if (!delta) return;
        // Pieces bring their own spaces and are joined as they are; only the start of the whole
        // text is trimmed. So `  Good` and ` morning ` give `Good morning `.
        this.#text = this.#text ? this.#text + delta : delta.trimStart();
        this.#options.onText(this.#text);
        return;
      }
      case "transcription.done":
        // A text in the last message replaces the collected one, even when empty; without one the
        // pieces stand.
        this.#text = str(message.text)?.trim() ?? this.#text;
        this.abort();
        return;
      case "error":
        this.#failed(errorText(message, this.#options.name));
    }
  }

  #closed(code: number, reason: string): void {
    const { name } = this.#options;
    if (this.#final) this.abort();
    else this.#failed(`${name} closed the connection${reason ? `: ${reason}` : ` (${code}).`}`);
  }

  /** Tells whoever waits, or else the person who speaks. */
  #failed(reason: string): void {
    const message = redact(reason, this.#options);
    this.#end(() => {
      if (!this.#isStarted) this.#opening.reject(new Error(message));
      else if (this.#final) this.#ending.reject(new Error(message));
      else this.#options.onError(message);
    });
  }

  #end(tell: () => void): void {
    if (this.#isOver) return;
    // Set before the socket is closed, so that an `onClose` which follows finds the engine over
    // and reports nothing.
    this.#isOver = true;
    this.#connection.abort();
    this.#socket?.close();
    tell();
  }
}

/**
 * Takes the first text it finds: `error` itself, its `message`, then the outer `message`. With the
 * name `Ears`, an `error` whose `message` is `Too loud` gives `Ears: Too loud`.
 */
function errorText({ error, message }: Record<string, unknown>, name: string): string {
  const raw = str(error) ?? str(rec(error).message) ?? str(message);
  return raw === undefined ? `${name} stopped transcribing.` : `${name}: ${raw}`;
}
