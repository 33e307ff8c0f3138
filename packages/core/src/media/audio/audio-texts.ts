/** What models are told about sounds that were made, and about those who make them. */
import type {
  AudioCapabilities,
  AudioKind,
  AudioVoice,
  GeneratedImageMeta,
  ImageModelInfo,
} from "@velmora/protocol/images";
import type { ToolOutput } from "../../tools/agent-tool.ts";
import { describeDurations } from "../durations.ts";
import { factList, lengthText, madeOutput, modelLine } from "../making/media-texts.ts";
import { type AudioFit, KIND_NAMES } from "./fit-audio.ts";

/**
 * Keeps the note short: of 34 voices, 30 are listed, followed by "and 4 more".
 */
const VOICES_IN_NOTE = 30;
/**
 * Up to 12 languages are joined with slashes; 13 become "13 languages".
 */
const LANGUAGES_IN_NOTE = 12;

/** What the person and the admin chose. */
export interface AudioChoices {
  /**
   * Asked for each kind by itself, as one model can be the choice for music and not for sound
   * effects.
   */
  readonly isChosen: (ref: string, kind: AudioKind) => boolean;
  /** The admin's voice for the model. */
  readonly voice: (ref: string) => string | undefined;
}

/** A line for each model, and one for the voices of those that list theirs. */
export function audioModelList(models: readonly ImageModelInfo[], choices: AudioChoices): string {
  return models.map((model) => describeModel(model, choices)).join("\n");
}

function describeModel(model: ImageModelInfo, { isChosen, voice }: AudioChoices): string {
  const { audio, negativePrompt } = model.capabilities;
  if (!audio) return modelLine(model, []);
  const { kinds, voices = [], defaultVoice, languages = [] } = audio;
  // Names just the kinds that this model was chosen for, as in "speech, music (the person's choice
  // for music)".
  const chosen = kinds.filter((kind) => isChosen(model.ref, kind)).map((kind) => KIND_NAMES[kind]);
  const speaks = kinds.includes("speech");
  const line = modelLine(model, [
    kinds.map((kind) => KIND_NAMES[kind]).join(", ") +
      (chosen.length > 0 ? ` (the person's choice for ${chosen.join(" and ")})` : ""),
    ...(speaks ? speechTraits(audio) : []),
    ...(kinds.some((kind) => kind !== "speech") ? musicTraits(audio, negativePrompt) : []),
    languages.length > LANGUAGES_IN_NOTE ? `${languages.length} languages` : languages.join("/"),
  ]);
  // Listed voices get a line of their own, where the admin's voice counts as the usual one before
  // the model's default.
  if (voices.length > 0) {
    return `${line}\n  voices: ${voiceList(voices, voice(model.ref) ?? defaultVoice)}`;
  }
  if (!speaks) return line;
  // Without a list, `fitVoice` passes any asked name on unchanged, so the text can offer a free
  // choice of names.
  return `${line}; voice: ${defaultVoice ? `${defaultVoice} (any voice name the service knows works)` : "its own"}`;
}

/**
 * A trait that the model lacks becomes an empty string rather than a gap, and one speaker is too
 * ordinary to be mentioned.
 */
function speechTraits({ direction, maxSpeakers = 1, maxChars, speed }: AudioCapabilities) {
  return [
    direction ? "takes directions for how to speak" : "",
    maxSpeakers > 1 ? `up to ${maxSpeakers} speakers in one call` : "",
    maxChars ? `at most ${maxChars} characters a call` : "",
    speed ? "takes a speed" : "",
  ];
}

/**
 * A range of 1 to 22 with a default of 10 reads "1 to 22 seconds, usually 10". Without `durations`
 * the default isn't told, since no length can be asked for.
 */
function musicTraits(audio: AudioCapabilities, negativePrompt: boolean): string[] {
  const { kinds, durations, defaultSeconds } = audio;
  const usual = defaultSeconds ? `, usually ${defaultSeconds}` : "";
  return [
    durations ? describeDurations(durations) + usual : "the model chooses the length",
    kinds.includes("music") ? vocalsTrait(audio) : "",
    negativePrompt ? "takes a negative prompt" : "",
  ];
}

function vocalsTrait({ vocals, lyrics }: AudioCapabilities): string {
  // Has to agree with `fitVocals`: "none" rules out lyrics, "always" rules out instrumentals, and
  // a missing value is treated like "optional".
  switch (vocals) {
    case "none":
      return "instrumental only";
    case "always":
      return lyrics ? "always sings, takes lyrics" : "always sings";
    default:
      return lyrics
        ? "sings lyrics, or instrumental"
        : "vocals or instrumental, writes its own words";
  }
}

/** The usual one first. */
function voiceList(voices: readonly AudioVoice[], usual: string | undefined): string {
  // The usual voice has to move up before the cut, or it could be lost behind the thirtieth. The
  // sort is stable, so the others keep the model's order, and `toSorted` leaves the model's own
  // list as it was.
  const sorted = voices.toSorted((a, b) => Number(b.id === usual) - Number(a.id === usual));
  const entries = sorted.slice(0, VOICES_IN_NOTE).map(({ id, name, description }) => {
    // A name equal to the id isn't repeated. Id "v1" with name "Aria" and description "calm" gives
    // "v1 (Aria: calm)"; with neither a name of its own nor a description, the id stands alone.
    const known = name === id ? [] : [name];
    const about = [...known, ...(description ? [description] : [])].join(": ");
    return id + (about && ` (${about})`) + (id === usual ? " [usual]" : "");
  });
  const more = voices.length - entries.length;
  return entries.join(", ") + (more > 0 ? `, and ${more} more` : "");
}

/**
 * Unlike `KIND_NAMES`, these speak of the one sound that was made.
 */
const NOUNS = { speech: "speech", music: "music", sound: "a sound effect" } as const;

export function audioOutput(
  sound: GeneratedImageMeta,
  { job, notes }: AudioFit,
  tookMs: number,
): ToolOutput {
  const { id, modelName, voice, seconds } = sound;
  const facts = [
    voice ? `voice ${voice}` : "",
    lengthText(seconds),
    job.instrumental ? "instrumental" : "",
  ];
  return madeOutput(
    sound,
    `Generated ${NOUNS[job.kind]} with ${modelName} (${factList(sound, facts, tookMs)}): ${id}. It's on screen for the person to play: don't repeat it, link to it or describe it unless asked. You can't hear it.`,
    notes,
  );
}
