import { DICTATION_SAMPLE_RATE } from "@velmora/protocol/dictation";
import type { Clock } from "../../clock.ts";
import { messageOf } from "../../message-of.ts";
import { wavOf } from "../../wav-of.ts";
import type { SpeechEngine, SpeechEvents } from "../speech-engine.ts";
import { joinText } from "./join-text.ts";
import {
  type CutOptions,
  MIN_SPEECH_FRAMES,
  type Phrase,
  PhraseCutter,
  recordingOf,
  soundOf,
} from "./phrase-cutter.ts";
import { TranscribeError } from "./transcribe-error.ts";

export interface PhraseOptions extends SpeechEvents, CutOptions {
  /** Answers the text of a WAV file. `before` is what was said before it. */
  readonly transcribe: (
    wav: Buffer<ArrayBuffer>,
    before: string,
    signal: AbortSignal,
  ) => Promise<string>;
  readonly clock: Pick<Clock, "sleep">;
}

/**
 * Dictation with a service that takes whole recordings: each phrase is one. While a phrase is still
 * being spoken, a look at it now and then shows its first words.
 */
export function openPhrases(options: PhraseOptions): SpeechEngine {
  return new PhraseEngine(options);
}

/** A model spells better when it knows the sentence before. */
const BEFORE_CHARS = 400;

class PhraseEngine implements SpeechEngine {
  readonly #options: PhraseOptions;
  readonly #cutter: PhraseCutter;
  /** The texts of finished phrases. */
  readonly #done: string[] = [];
  /** Finished phrases whose text is awaited. */
  readonly #closing: Phrase[] = [];
  /** Aborted as soon as the engine is over. */
  readonly #requests = new AbortController();
  #texts = Promise.resolve();
  #final: Promise<string> | undefined;
  #failure: string | undefined;
  #isLooking = false;
  #failedLooks = 0;
  /** No look before so many frames were heard. */
  #nextLook = 0;

  constructor(options: PhraseOptions) {
    this.#options = options;
    this.#cutter = new PhraseCutter(options, (phrase) => {
      this.#closing.push(phrase);
      // One after the other: each request tells what was said before.
      this.#texts = this.#texts.then(() => this.#complete(phrase));
    });
  }

  write(pcm: Buffer): void {
    if (this.#isOver || this.#final) return;
    this.#cutter.write(pcm);
    void this.#look();
  }

  finish(): Promise<string> {
    this.#final ??= this.#finish();
    return this.#final;
  }

  abort(): void {
    this.#requests.abort();
  }

  get #isOver(): boolean {
    return this.#requests.signal.aborted;
  }

  async #finish(): Promise<string> {
    if (!this.#isOver) this.#cutter.end();
    await this.#texts;
    if (this.#failure !== undefined) throw new Error(this.#failure);
    this.#requests.abort();
    return this.#done.reduce(joinText, "");
  }

  async #complete(phrase: Phrase): Promise<void> {
    const text = await this.#insist(wavOf(recordingOf(phrase), DICTATION_SAMPLE_RATE));
    if (this.#isOver) return;
    this.#closing.shift();
    if (text) this.#done.push(text);
    this.#report();
  }

  /** Tries again where that may help. */
  async #insist(wav: Buffer<ArrayBuffer>): Promise<string | undefined> {
    for (let tried = 0; !this.#isOver; tried += 1) {
      try {
        return await this.#textOf(wav);
      } catch (error) {
        if (this.#isOver) return;
        if (tried >= (mayPass(error) ? 3 : 1)) return this.#fail(error);
        await this.#options.clock.sleep(pauseAfter(error, tried), this.#requests.signal);
      }
    }
  }

  async #look(): Promise<void> {
    const { current: phrase, heardFrames } = this.#cutter;
    const { length } = phrase.frames;
    const isBusy = this.#isLooking || this.#isOver || this.#closing.length > 0;
    if (isBusy || heardFrames < this.#nextLook || phrase.speechFrames < MIN_SPEECH_FRAMES) return;
    if (length - phrase.lookedAt < framesBetweenLooks(length)) return;
    phrase.lookedAt = length;
    this.#isLooking = true;
    try {
      const text = await this.#textOf(wavOf(soundOf(phrase), DICTATION_SAMPLE_RATE));
      this.#failedLooks = 0;
      if (phrase !== this.#cutter.current && !this.#closing.includes(phrase)) return;
      phrase.heard = text;
      this.#report();
    } catch {
      // Only the finished phrase counts. A service in trouble is left alone for a while.
      this.#failedLooks += 1;
      const pause = Math.min(150 * 2 ** (this.#failedLooks - 1), 500);
      this.#nextLook = this.#cutter.heardFrames + pause;
    } finally {
      this.#isLooking = false;
    }
  }

  async #textOf(wav: Buffer<ArrayBuffer>): Promise<string> {
    const before = this.#done.join(" ").slice(-BEFORE_CHARS);
    const text = await this.#options.transcribe(wav, before, this.#requests.signal);
    return text.trim();
  }

  #report(): void {
    if (this.#isOver) return;
    const unfinished = [...this.#closing, this.#cutter.current].map(({ heard }) => heard);
    this.#options.onText([...this.#done, ...unfinished].reduce(joinText, ""));
  }

  #fail(error: unknown): undefined {
    this.#failure = messageOf(error) || "The transcription failed.";
    this.#requests.abort();
    this.#options.onError(this.#failure);
  }
}

/** The longer a phrase is, the more a look at it costs. */
function framesBetweenLooks(length: number): number {
  if (length < 250) return 50;
  return length < 500 ? 75 : 125;
}

function mayPass(error: unknown): boolean {
  return !(error instanceof TranscribeError) || error.status === 429 || error.status >= 500;
}

function pauseAfter(error: unknown, tried: number): number {
  if (!(error instanceof TranscribeError)) return 400;
  return error.retryAfterMs ?? (error.status === 429 ? 1500 * 2 ** tried : 400);
}
