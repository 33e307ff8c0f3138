/*
 * Loads the speech runtime's native module and turns sound into plain text. A StreamingRecognizer
 * holds the one loaded model, and open() gives each dictation a SpeechStream that shares it but
 * has a native stream of its own. The caller hands in sound with hear(), calls end() when no more
 * will come, and asks text() for what has been understood; the decoding is driven from text().
 */
import { createRequire } from "node:module";
import { join } from "node:path";
import { DICTATION_SAMPLE_RATE } from "@velmora/protocol/dictation";
import { parseJson, rec, str } from "../../loose-values.ts";
import type { SpeechWorkerData } from "./speech-messages.ts";

/** The calls of the runtime's native module. Recognizers and streams are opaque to their callers. */
interface NativeModule {
  createOnlineRecognizer(config: object): unknown;
  createOnlineStream(recognizer: unknown): unknown;
  onlineStreamSetOption(stream: unknown, name: string, value: string): void;
  acceptWaveformOnline(
    stream: unknown,
    sound: { readonly samples: Float32Array; readonly sampleRate: number },
  ): void;
  inputFinished(stream: unknown): void;
  isOnlineStreamReady(recognizer: unknown, stream: unknown): boolean;
  decodeOnlineStream(recognizer: unknown, stream: unknown): void;
  getOnlineStreamResultAsJson(recognizer: unknown, stream: unknown): string;
}

/** The loaded model. It hears several streams, each by itself. */
export class StreamingRecognizer {
  readonly #native: NativeModule;
  readonly #recognizer: unknown;

  constructor({ nativeModule, model, threads }: SpeechWorkerData) {
    // A native module is loaded by require, which an ES module has to make for itself.
    this.#native = createRequire(import.meta.url)(nativeModule);
    this.#recognizer = this.#native.createOnlineRecognizer({
      featConfig: { sampleRate: DICTATION_SAMPLE_RATE, featureDim: 128 },
      modelConfig: {
        transducer: {
          encoder: join(model, "encoder.int8.onnx"),
          decoder: join(model, "decoder.int8.onnx"),
          joiner: join(model, "joiner.int8.onnx"),
        },
        tokens: join(model, "tokens.txt"),
        numThreads: threads,
        provider: "cpu",
        debug: 0,
      },
      decodingMethod: "greedy_search",
      enableEndpoint: 0,
    });
  }

  open(language: string | undefined): SpeechStream {
    const stream = this.#native.createOnlineStream(this.#recognizer);
    // Set before any sound is heard. Without a language the option stays untouched and the model
    // finds out itself.
    if (language) this.#native.onlineStreamSetOption(stream, "language", language);
    return new SpeechStream(this.#native, this.#recognizer, stream);
  }
}

/**
 * Holds native handles that belong together: the stream was made by this recognizer.
 */
export class SpeechStream {
  readonly #native: NativeModule;
  readonly #recognizer: unknown;
  readonly #stream: unknown;

  constructor(native: NativeModule, recognizer: unknown, stream: unknown) {
    this.#native = native;
    this.#recognizer = recognizer;
    this.#stream = stream;
  }

  hear(samples: Float32Array): void {
    this.#native.acceptWaveformOnline(this.#stream, { samples, sampleRate: DICTATION_SAMPLE_RATE });
  }

  end(): void {
    this.#native.inputFinished(this.#stream);
  }

  /** The whole text of what was heard. */
  text(): string {
    // Decodes as long as the runtime calls the stream ready; if it isn't, the result is read as it
    // stands.
    while (this.#native.isOnlineStreamReady(this.#recognizer, this.#stream)) {
      this.#native.decodeOnlineStream(this.#recognizer, this.#stream);
    }
    const result = this.#native.getOnlineStreamResultAsJson(this.#recognizer, this.#stream);
    return plainText(str(rec(parseJson(result)).text) ?? "");
  }
}

/** The model marks each passage with its language, as in "<en-US>". */
function plainText(text: string): string {
  // " <en-US>one  two" becomes "one two": the mark goes first, then runs of spaces shrink to one.
  return text
    .replace(/<[a-z]{2,3}(?:-[A-Za-z\d]{2,8})*>/g, "")
    .replace(/\s+/g, " ")
    .trim();
}
