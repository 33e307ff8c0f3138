import { DICTATION_SAMPLE_RATE } from "@velmora/protocol/dictation";

/** Sound is judged in pieces of this length. */
const FRAME_MS = 20;
const BYTES_PER_MS = (DICTATION_SAMPLE_RATE * 2) / 1000;
const FRAME_BYTES = FRAME_MS * BYTES_PER_MS;
const framesIn = (ms: number) => Math.round(ms / FRAME_MS);

/** The quiet that is kept before a phrase and after it. */
const PREROLL_FRAMES = framesIn(300);
/** Less speech than this is a cough, or a click. */
export const MIN_SPEECH_FRAMES = framesIn(200);
/** Where a phrase without a pause may be cut: among its last frames. */
const CUT_FRAMES = framesIn(2000);

const FIRST_FLOOR = 60;
const MIN_SPEECH_LEVEL = 250;

interface Frame {
  readonly sound: Buffer;
  readonly level: number;
}

export interface Phrase {
  readonly frames: Frame[];
  speechFrames: number;
  /** Since the last speech. */
  quietFrames: number;
  /** What a look at the unfinished phrase heard. */
  heard: string;
  /** How many frames it had then. */
  lookedAt: number;
}

export interface CutOptions {
  /** The quiet that ends a phrase. */
  readonly pauseMs?: number | undefined;
  readonly maxPhraseMs?: number | undefined;
}

/** Cuts sound into phrases at the speaker's pauses. */
export class PhraseCutter {
  /** The phrase that is being spoken. */
  current = emptyPhrase();
  /** All frames so far. */
  heardFrames = 0;
  readonly #pauseFrames: number;
  readonly #maxFrames: number;
  readonly #onPhrase: (phrase: Phrase) => void;
  /** How loud the quiet is. */
  #floor = FIRST_FLOOR;
  #rest = Buffer.alloc(0);

  constructor(
    { pauseMs = 700, maxPhraseMs = 25_000 }: CutOptions,
    onPhrase: (phrase: Phrase) => void,
  ) {
    this.#pauseFrames = framesIn(pauseMs);
    this.#maxFrames = framesIn(maxPhraseMs);
    this.#onPhrase = onPhrase;
  }

  write(pcm: Buffer): void {
    const sound = Buffer.concat([this.#rest, pcm]);
    const end = sound.length - (sound.length % FRAME_BYTES);
    for (let at = 0; at < end; at += FRAME_BYTES) this.#hear(sound.subarray(at, at + FRAME_BYTES));
    this.#rest = sound.subarray(end);
  }

  /** Nothing more is said: what was begun is a phrase. */
  end(): void {
    if (this.#rest.length > 0) this.current.frames.push({ sound: this.#rest, level: 0 });
    this.#rest = Buffer.alloc(0);
    this.#close();
  }

  #hear(sound: Buffer): void {
    const level = loudness(sound);
    const isSpeech = level > Math.max(3 * this.#floor, MIN_SPEECH_LEVEL);
    this.heardFrames += 1;
    if (!isSpeech) this.#followQuiet(level);

    const phrase = this.current;
    const { frames } = phrase;
    frames.push({ sound, level });
    phrase.speechFrames += isSpeech ? 1 : 0;
    phrase.quietFrames = isSpeech ? 0 : phrase.quietFrames + 1;
    if (phrase.speechFrames === 0) {
      if (frames.length > PREROLL_FRAMES) frames.shift();
      phrase.quietFrames = frames.length;
    } else if (phrase.quietFrames >= this.#pauseFrames) {
      this.#close();
    } else if (frames.length >= this.#maxFrames) {
      this.#close(quietestOfLast(frames));
    }
  }

  /** Quickly down, slowly up: a quiet syllable isn't the room's noise. */
  #followQuiet(level: number): void {
    const share = level < this.#floor ? 0.1 : 0.005;
    this.#floor += share * (level - this.#floor);
  }

  #close(cut = this.current.frames.length): void {
    const phrase = this.current;
    const left = phrase.frames.splice(cut);
    if (left.length > 0) phrase.quietFrames = 0;
    this.current = emptyPhrase();
    // Before the rest is heard again, as that may end a phrase too.
    if (phrase.speechFrames >= MIN_SPEECH_FRAMES) this.#onPhrase(phrase);
    for (const { sound } of left) this.#hear(sound);
  }
}

/** Everything that was heard of a phrase. */
export function soundOf({ frames }: Phrase): Buffer {
  return Buffer.concat(frames.map(({ sound }) => sound));
}

/** A finished phrase without the long quiet at its end. */
export function recordingOf(phrase: Phrase): Buffer {
  const length = phrase.frames.length - phrase.quietFrames + PREROLL_FRAMES;
  return soundOf({ ...phrase, frames: phrase.frames.slice(0, length) });
}

function emptyPhrase(): Phrase {
  return { frames: [], speechFrames: 0, quietFrames: 0, heard: "", lookedAt: 0 };
}

/** The root mean square of the samples. */
function loudness(sound: Buffer): number {
  let squares = 0;
  for (let at = 0; at < sound.length; at += 2) squares += sound.readInt16LE(at) ** 2;
  return Math.sqrt(squares / (sound.length / 2));
}

function quietestOfLast(frames: readonly Frame[]): number {
  let quietest = Math.max(frames.length - CUT_FRAMES, 1);
  for (let at = quietest; at < frames.length; at += 1) {
    if ((frames[at]?.level ?? 0) < (frames[quietest]?.level ?? 0)) quietest = at;
  }
  return quietest;
}
