/*
 * Draws the details of a sound: short labelled rows first, then its longer texts below them. The
 * kind is settled once from the record and decides both the first row and the heading of the
 * prompt. A length that isn't recorded is handed on as undefined, not as a time of zero.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { MakingRows, MediaDetailRow, MediaDetails, MediaDetailText } from "../media-details.tsx";
import { formatPlayTime } from "../media-times.ts";
import { hasSeveralVoices, kindOfSound, soundKindLabels } from "./sound-kinds.ts";

export function SoundDetails({ sound }: { sound: GeneratedImageMeta }) {
  const { modelName, voice, seconds, prompt, direction, lyrics, negativePrompt } = sound;
  // A record without a kind counts as speech, so its prompt is headed "Text" and not "Prompt".
  const kind = kindOfSound(sound);
  return (
    <MediaDetails
      rows={
        <>
          <MediaDetailRow label="Kind">{soundKindLabels[kind]}</MediaDetailRow>
          <MediaDetailRow label="Model">{modelName}</MediaDetailRow>
          <MediaDetailRow label={voice && hasSeveralVoices(voice) ? "Voices" : "Voice"}>
            {voice}
          </MediaDetailRow>
          <MediaDetailRow label="Length">
            {seconds === undefined ? undefined : formatPlayTime(seconds)}
          </MediaDetailRow>
          <MakingRows media={sound} />
        </>
      }
    >
      <MediaDetailText label={kind === "speech" ? "Text" : "Prompt"} text={prompt} />
      <MediaDetailText label="Direction" text={direction} />
      <MediaDetailText label="Lyrics" text={lyrics} />
      <MediaDetailText label="Negative prompt" text={negativePrompt} />
    </MediaDetails>
  );
}
