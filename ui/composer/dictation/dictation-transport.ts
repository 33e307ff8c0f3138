/*
 * Offers two ways to write down speech behind one interface: calls to the backend, and the desktop
 * app's bridge to the Mac. A session begins with `start`, whose id goes with each later call, and
 * ends with `stop` or `cancel`. Words, errors and progress arrive separately through `subscribe`,
 * in one shape for both.
 */
import type { SpeechUpdate } from "@velmora/protocol/desktop-speech";
import { DICTATION_SAMPLE_RATE } from "@velmora/protocol/dictation";
import { desktopBridge } from "../../client/platform.ts";
import { rpcClient } from "../../client/rpc-client.ts";

export interface TransportUpdate {
  readonly id: string;
  /** All words so far. */
  readonly text?: string;
  readonly error?: string;
  /** How much the Mac has fetched of what it needs, from 0 to 1. */
  readonly preparing?: number;
}

/** Something that writes down speech. */
export interface DictationTransport {
  readonly kind: "backend" | "mac";
  start(language: string, hints: readonly string[]): Promise<{ readonly id: string }>;
  audio(id: string, seq: number, samples: Int16Array<ArrayBuffer>): Promise<unknown>;
  /** Gives everything that was said. */
  stop(id: string): Promise<string>;
  cancel(id: string): void;
  subscribe(listener: (update: TransportUpdate) => void): () => void;
}

/** 100 ms: more calls would cost more than they bring. */
export const MIN_CHUNK_SAMPLES = DICTATION_SAMPLE_RATE / 10;
/**
 * One second of sound, ten times the smallest piece.
 */
export const MAX_CHUNK_SAMPLES = DICTATION_SAMPLE_RATE;

export const backendDictationTransport: DictationTransport = {
  kind: "backend",
  start: (language, hints) =>
    rpcClient.call("dictation.start", {
      language,
      ...(hints.length > 0 && { hints: [...hints] }),
    }),
  audio: (id, seq, samples) =>
    rpcClient.call("dictation.audio", { id, seq, pcm: pcmToBase64(samples) }),
  stop: async (id) => (await rpcClient.call("dictation.stop", { id })).text,
  // Nobody waits for the answer, so a failed call is swallowed here instead of surfacing as an
  // unhandled rejection.
  cancel: (id) => void rpcClient.call("dictation.cancel", { id }).catch(() => {}),
  subscribe: (listener) =>
    rpcClient.on("dictation.update", ({ id, text, error }) =>
      listener({ id, text, ...(error && { error }) }),
    ),
};

function pcmToBase64(samples: Int16Array<ArrayBuffer>): string {
  // The samples may be a view into a longer buffer, as `takePcm` returns, so offset and length
  // have to be passed on. Without them the bytes of neighbouring samples would be sent too.
  const bytes = new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength);
  let text = "";
  // A call takes only so many arguments.
  for (let at = 0; at < bytes.length; at += 32_768)
    text += String.fromCharCode(...bytes.subarray(at, at + 32_768));
  return btoa(text);
}

/** The Mac won't write this down; the backend may. */
export class MacSpeechUnavailable extends Error {}

/**
 * Undefined outside the desktop app or where its bridge has no speech; the transport below is then
 * null, and callers have to check for that.
 */
const speech = desktopBridge?.speech;

export const macSpeechTransport: DictationTransport | null = speech
  ? {
      kind: "mac",
      start: async (language) => {
        const started = await speech.start(language);
        // A refusal comes back as a value and is thrown here as its own class, so a caller can
        // tell it from other failures.
        if (!started.ok) throw new MacSpeechUnavailable(started.message);
        return { id: String(started.id) };
      },
      // `slice` copies the samples into a buffer of their own. Taking `buffer` from a view
      // directly would give everything behind it. The sequence number isn't passed on.
      audio: async (id, _seq, samples) =>
        speech.audio(Number(id), new Uint8Array(samples.slice().buffer)),
      stop: (id) => speech.stop(Number(id)),
      cancel: (id) => speech.cancel(Number(id)),
      subscribe: (listener) => speech.onUpdate((update) => listener(fromMac(update))),
    }
  : null;

/**
 * The key that is present decides the kind of update. Number ids become strings here and are
 * turned back by `Number` in the calls above.
 */
function fromMac(update: SpeechUpdate): TransportUpdate {
  const id = String(update.id);
  if ("preparing" in update) return { id, preparing: update.preparing };
  if ("text" in update) return { id, text: update.text };
  return { id, ...(update.error && { error: update.error }) };
}
