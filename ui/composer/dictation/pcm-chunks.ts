/** What speech recognition hears: samples a second. */
const RATE = 16_000;
/** 50 ms. */
const CHUNK = 800;

export interface PcmChunk {
  /** Signed 16-bit samples of one channel. */
  readonly pcm: ArrayBuffer;
  /** How loud it is, from 0 to 1. */
  readonly level: number;
}

/** Mixes a microphone's channels to one, at the rate of speech recognition, in pieces of equal length. */
export class PcmChunks {
  readonly #step: number;
  readonly #emit: (chunk: PcmChunk) => void;
  #sum = 0;
  #count = 0;
  #position = 0;
  #out = new Int16Array(CHUNK);
  #length = 0;
  #energy = 0;

  constructor(inputRate: number, emit: (chunk: PcmChunk) => void) {
    this.#step = inputRate / RATE;
    this.#emit = emit;
  }

  add(channels: readonly Float32Array[]): void {
    const frames = channels[0]?.length ?? 0;
    for (let frame = 0; frame < frames; frame++) {
      let value = 0;
      for (const channel of channels) value += channel[frame] ?? 0;
      this.#sum += value / channels.length;
      this.#count++;
      this.#position++;
      if (this.#position >= this.#step) this.#sampleDone();
    }
  }

  /** The mean of the frames that it stands for also keeps out what the lower rate can't carry. */
  #sampleDone(): void {
    const sample = Math.max(-1, Math.min(1, this.#sum / this.#count));
    this.#position -= this.#step;
    this.#sum = 0;
    this.#count = 0;
    this.#out[this.#length++] = sample * (sample < 0 ? 32_768 : 32_767);
    this.#energy += sample * sample;
    if (this.#length === CHUNK) this.#chunkDone();
  }

  #chunkDone(): void {
    const level = Math.sqrt(this.#energy / CHUNK);
    this.#emit({ pcm: this.#out.buffer, level });
    // The page owns the full one now.
    this.#out = new Int16Array(CHUNK);
    this.#length = 0;
    this.#energy = 0;
  }
}
