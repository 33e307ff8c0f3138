/**
 * Chooses the voice to read a language with, by giving each voice a score and keeping the highest.
 * Voices that need the network, novelty voices and those of another language get -1, which can't
 * win.
 */
type Voice = Pick<SpeechSynthesisVoice, "name" | "lang" | "localService" | "default">;

/** Voices made for fun, or from another age. */
const NOVELTY_VOICES =
  /^(?:Albert|Bad News|Bahh|Bells|Boing|Bubbles|Cellos|Good News|Jester|Organ|Superstar|Trinoids|Whisper|Wobble|Zarvox|Junior|Ralph|Fred|Kathy|Grandma|Grandpa)\b/;
const WEAK_VOICES = /^(?:Eddy|Flo|Reed|Rocko|Sandy|Shelley)\b/;

/**
 * Some systems write "de_DE" where others write "de-DE".
 */
const normalTag = (tag: string) => tag.replace("_", "-").toLowerCase();
const baseOf = (tag: string) => normalTag(tag).split("-")[0];

/** The best voice for a language that needs no network. */
export function pickVoice<V extends Voice>(voices: readonly V[], tag: string): V | undefined {
  let best: { voice: V | undefined; score: number } = { voice: undefined, score: -1 };
  for (const voice of voices) {
    const score = scoreOf(voice, tag);
    // Among equals the earlier voice stays.
    if (score > best.score) best = { voice, score };
  }
  return best.voice;
}

function scoreOf(voice: Voice, tag: string): number {
  const { name, lang, localService } = voice;
  if (!localService || NOVELTY_VOICES.test(name) || baseOf(lang) !== baseOf(tag)) return -1;
  // For "de", an enhanced "de-DE" voice gets 2 + 1 = 3 and a plain one 1. A weak voice falls to -3
  // and is passed over, unless its exact tag lifts it to 4 - 3 = 1.
  const quality = /premium/i.test(name) ? 3 : /enhanced|natural|neural/i.test(name) ? 2 : 0;
  return (
    (normalTag(lang) === normalTag(tag) ? 4 : 0) +
    quality +
    (WEAK_VOICES.test(name) ? -3 : 1) +
    (voice.default ? 1 : 0)
  );
}
