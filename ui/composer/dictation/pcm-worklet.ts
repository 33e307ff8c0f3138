/**
 * Runs on the page's audio thread. Load it by the address that `./pcm-worklet.ts?worker&url` gives: with
 * `?url` alone, the build would hand out its TypeScript.
 */
import { PcmChunks } from "./pcm-chunks.ts";

/** What the audio thread has, and no page. */
declare const sampleRate: number;
declare const AudioWorkletProcessor: new () => { readonly port: MessagePort };
declare function registerProcessor(name: string, processor: new () => object): void;

class DictationPcm extends AudioWorkletProcessor {
  readonly #chunks = new PcmChunks(sampleRate, (chunk) =>
    this.port.postMessage(chunk, [chunk.pcm]),
  );

  process([channels]: readonly (readonly Float32Array[])[]): true {
    if (channels) this.#chunks.add(channels);
    return true;
  }
}

registerProcessor("velmora-dictation-pcm", DictationPcm);
