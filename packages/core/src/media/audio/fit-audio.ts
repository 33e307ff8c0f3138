import type { AudioKind, ImageCapabilities, ImageModelOverride } from "@velmora/protocol/images";
import { ImageCallError } from "../making/image-call-error.ts";
import type { AudioJob, ImageRequest } from "../media-adapter.ts";
import { fitMusic } from "./fit-music.ts";
import { FitNotes } from "./fit-notes.ts";
import { fitSpeech } from "./fit-speech.ts";

/** What somebody wants to hear, in loose terms. */
export interface AudioAsk extends Omit<AudioJob, "instrumental"> {
  /** Speech: the words to say. */
  readonly text?: string;
  readonly instrumental?: boolean;
  readonly seed?: number;
  readonly negativePrompt?: string;
}

/** What a model is sent for it. */
export interface AudioFit extends Pick<ImageRequest, "negativePrompt" | "seed"> {
  readonly job: AudioJob;
  /** How people know the voice. */
  readonly voiceName?: string;
  /** What had to change, in whole sentences. */
  readonly notes: readonly string[];
}

/** The model makes something else. */
class NotASoundModel extends Error {
  override readonly name = "NotASoundModel";
}

export type AudioDefaults = NonNullable<ImageModelOverride["audio"]>;

export const KIND_NAMES: Readonly<Record<AudioKind, string>> = {
  speech: "speech",
  music: "music",
  sound: "sound effects",
};

/**
 * What is asked becomes what the model takes, and each change gets a note. Fails with an
 * `ImageCallError` where nothing is near: another kind, too long a text, too many speakers.
 */
export function fitAudio(
  { output, audio, seed: canRepeat, negativePrompt: canAvoid }: ImageCapabilities,
  ask: AudioAsk,
  defaults: AudioDefaults = {},
): AudioFit {
  if (output !== "audio" || !audio) {
    throw new NotASoundModel("That model makes pictures, not sound.");
  }
  const { kind, seed, language, negativePrompt } = ask;
  if (!audio.kinds.includes(kind)) {
    const kinds = audio.kinds.map((each) => KIND_NAMES[each]).join(" and ");
    throw new ImageCallError(`This model makes ${kinds}, not ${KIND_NAMES[kind]}.`);
  }
  const notes = new FitNotes();
  // The notes come in this order.
  const { voiceName, ...sound } =
    kind === "speech"
      ? fitSpeech(audio, ask, defaults, notes)
      : fitMusic(audio, ask, defaults, notes);
  const spoken = language?.trim();
  const isListed =
    !audio.languages ||
    audio.languages.some((each) => each.toLowerCase() === spoken?.toLowerCase());
  return {
    job: {
      kind,
      ...sound,
      language: notes.keep(
        spoken,
        isListed,
        `This model doesn't list ${spoken}, so it chose the language itself.`,
      ),
    },
    voiceName,
    seed: notes.keep(
      seed,
      canRepeat,
      "This model can't repeat a result, so the seed was left out.",
    ),
    negativePrompt: notes.keep(
      negativePrompt?.trim(),
      canAvoid,
      "This model takes no negative prompt, so it was left out.",
    ),
    notes: notes.sentences,
  };
}
