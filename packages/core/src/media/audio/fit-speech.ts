/*
 * Fits a wish for speech to one model. Too long a text and too many speakers throw an
 * `ImageCallError`; other wishes that can't be met are changed or left out, mostly with a sentence
 * in the shared `notes`. The length is checked before any note is written, and the sentences then
 * come in the order voice, direction, speed, duration.
 */
import type { AudioCapabilities } from "@velmora/protocol/images";
import { clamp } from "../durations.ts";
import { ImageCallError } from "../making/image-call-error.ts";
import type { AudioJob } from "../media-adapter.ts";
import type { AudioAsk, AudioDefaults, AudioFit } from "./fit-audio.ts";
import type { FitNotes } from "./fit-notes.ts";
import { findVoice, usualVoice, type Voice } from "./voices.ts";

/**
 * Holds either `speakers` or a single `voice`, never both, depending on how many speakers have a
 * name.
 */
type Speech = Omit<AudioJob, "kind"> & Pick<AudioFit, "voiceName">;

const SLOWEST = 0.5;
const FASTEST = 2;

export function fitSpeech(
  audio: AudioCapabilities,
  ask: AudioAsk,
  defaults: AudioDefaults,
  notes: FitNotes,
): Speech {
  checkLength(ask.text ?? "", audio.maxChars);
  const speakers = (ask.speakers ?? []).filter(({ name }) => name.trim() !== "");
  const usual = usualVoice(audio, defaults.voice);
  // A lone speaker is read as a plain voice, so a model with one voice can still serve it. `||`
  // lets an empty `ask.voice` fall through to that speaker's voice.
  const voices =
    speakers.length > 1
      ? { speakers: fitSpeakers(audio, speakers, usual, notes) }
      : fitVoice(audio, ask.voice || speakers[0]?.voice, usual, notes);
  const direction = notes.keep(
    ask.direction?.trim(),
    audio.direction,
    "This model takes no directions for how to speak, so they were left out; it reads the words as they are.",
  );
  // 1 is the normal rate, so it counts as no wish and a model with a fixed rate adds no note.
  const speed = notes.keep(
    ask.speed === 1 ? undefined : ask.speed,
    audio.speed,
    "This model's speaking rate is fixed, so the speed was left out.",
  );
  notes.keep(ask.seconds, false, "Speech is as long as its words, so the length was left out.");
  // Too high a speed is lowered without a note: 9 is sent as 2.
  return { ...voices, direction, speed: speed && clamp(speed, SLOWEST, FASTEST) };
}

/**
 * Exactly `maxChars` passes. `length` counts UTF-16 units, so many emoji count as two or more.
 */
function checkLength({ length }: string, maxChars: number | undefined): void {
  if (maxChars === undefined || length <= maxChars) return;
  throw new ImageCallError(
    `The text is ${length} characters, and this model reads at most ${maxChars} at once. Split it into parts of up to ${maxChars} characters and make each one, or choose another model.`,
  );
}

function fitSpeakers(
  { voices, maxSpeakers = 1 }: AudioCapabilities,
  speakers: NonNullable<AudioJob["speakers"]>,
  usual: Voice | undefined,
  notes: FitNotes,
): AudioJob["speakers"] {
  if (speakers.length > maxSpeakers) {
    throw new ImageCallError(
      maxSpeakers === 1
        ? "This model speaks in one voice at a time. Make each speaker’s lines as a call of their own, or choose a model that takes several speakers."
        : `This model takes at most ${maxSpeakers} speakers in one call.`,
    );
  }
  return speakers.map(({ name, voice }) => {
    const found = findVoice(voices, voice);
    // An asked voice is kept when there's no list to check it against or no usual voice to replace
    // it. A voice that was found is sent by its id, even if it was asked for by name.
    if (found || !voices?.length || !usual) return { name: name.trim(), voice: found?.id ?? voice };
    notes.add(`There's no voice "${voice}", so ${name} speaks in ${usual.name}.`);
    return { name: name.trim(), voice: usual.id };
  });
}

function fitVoice(
  { voices }: AudioCapabilities,
  asked: string | undefined,
  usual: Voice | undefined,
  notes: FitNotes,
): Pick<Speech, "voice" | "voiceName"> {
  // With no list the name can't be checked, so it's sent as it is and also serves as the name that
  // people see.
  if (asked && !voices?.length) return { voice: asked, voiceName: asked };
  const found = findVoice(voices, asked);
  if (asked && !found) notes.add(`There's no voice "${asked}", so it's ${usual?.name}.`);
  // If neither a found nor a usual voice exists, both fields are undefined.
  const { id, name } = found ?? usual ?? {};
  return { voice: id, voiceName: name };
}
