/*
 * Fits the length and the words of music or a sound effect to what the model can do. What was
 * asked for but can't be met is changed or left out with a sentence in the shared `notes`, rather
 * than refused. Sentences are added as the steps run, so the order of the steps is the order in
 * which they are read: length, words, voice.
 */
import type { AudioCapabilities } from "@velmora/protocol/images";
import { describeDurations, fitSeconds } from "../durations.ts";
import type { AudioJob } from "../media-adapter.ts";
import type { AudioAsk, AudioDefaults, AudioFit } from "./fit-audio.ts";
import type { FitNotes } from "./fit-notes.ts";

/** For music and for sound effects. */
export function fitMusic(
  audio: AudioCapabilities,
  ask: AudioAsk,
  defaults: AudioDefaults,
  notes: FitNotes,
): Omit<AudioJob, "kind"> & Pick<AudioFit, "voiceName"> {
  const isMusic = ask.kind === "music";
  const seconds = fitLength(audio, ask.seconds, defaults.seconds, notes);
  const words = isMusic ? fitVocals(audio, ask, notes) : {};
  if (!isMusic) {
    // Called for its note alone, so the result is dropped. Missing or blank lyrics add nothing.
    notes.keep(
      ask.lyrics?.trim(),
      false,
      "Sound effects have no words, so the lyrics were left out.",
    );
  }
  if (ask.voice || ask.speakers?.length) {
    const what = isMusic ? "Music" : "A sound effect";
    notes.add(`${what} has no voice to choose, so it was left out.`);
  }
  return { seconds, ...words };
}

function fitLength(
  { durations, defaultSeconds }: AudioCapabilities,
  asked: number | undefined,
  usual: number | undefined,
  notes: FitNotes,
): number | undefined {
  if (!durations) {
    const note = "This model decides how long it is, so the length was left out.";
    return notes.keep(asked, false, note);
  }
  // The person's wish goes first, then the admin's length, then the model's. Just an asked length
  // that changes gets a note: with a range of 1 to 22, an asked 40 becomes 22 with a sentence, an
  // admin's 30 becomes 22 silently.
  const wanted = asked ?? usual ?? defaultSeconds;
  if (wanted === undefined) return undefined;
  const seconds = fitSeconds(durations, wanted);
  if (asked !== undefined && asked !== seconds) {
    notes.add(`This model makes ${describeDurations(durations)}, so it's ${seconds} seconds.`);
  }
  return seconds;
}

function fitVocals(
  { vocals, lyrics: takesLyrics }: AudioCapabilities,
  { instrumental, lyrics }: AudioAsk,
  notes: FitNotes,
): Pick<AudioJob, "instrumental" | "lyrics"> {
  if (instrumental) {
    const sings = "This model always sings, so it has vocals.";
    return { instrumental: notes.keep(true, vocals !== "always", sings) };
  }
  const note =
    vocals === "none"
      ? "This model makes instrumentals only, so the lyrics were left out."
      : "This model writes its own words, so the lyrics were left out.";
  // A missing `lyrics` ability counts as not taking any.
  return { lyrics: notes.keep(lyrics?.trim(), vocals !== "none" && takesLyrics, note) };
}
