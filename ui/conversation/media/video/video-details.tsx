/*
 * Draws the details of a clip, joining what its record says with what the browser has read from
 * the file. The record goes first, and the loaded file only fills in a size or length that the
 * record lacks. Where neither knows a value, the row is given nothing to show.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { MakingRows, MediaDetailRow, MediaDetails, MediaDetailText } from "../media-details.tsx";
import { type MediaShape, recordedShape } from "../media-shape.ts";
import { formatPlayTime } from "../media-times.ts";

/** What the file itself tells once the browser has begun to read it. */
export interface LoadedVideo extends MediaShape {
  readonly seconds: number;
}

interface Props {
  video: GeneratedImageMeta;
  /**
   * Undefined until the browser has read the file, so the details can be open before it is there.
   */
  loaded: LoadedVideo | undefined;
}

export function VideoDetails({ video, loaded }: Props) {
  // Width and height come from the same source together, never one from each.
  const size = recordedShape(video) ?? loaded;
  const seconds = video.seconds ?? loaded?.seconds;
  return (
    <MediaDetails
      rows={
        <>
          <MediaDetailRow label="Model">{video.modelName}</MediaDetailRow>
          <MediaDetailRow label="Length">
            {seconds === undefined ? undefined : formatPlayTime(seconds)}
          </MediaDetailRow>
          <MediaDetailRow label="Size">{size && `${size.width} × ${size.height}`}</MediaDetailRow>
          <MediaDetailRow label="Frame rate">
            {video.fps && frameRateText(video.fps)}
          </MediaDetailRow>
          <MediaDetailRow label="Sound">{soundText(video)}</MediaDetailRow>
          <MakingRows media={video} />
        </>
      }
    >
      <MediaDetailText label="Prompt" text={video.prompt} />
      <MediaDetailText label="Negative prompt" text={video.negativePrompt} />
    </MediaDetails>
  );
}

/**
 * Rounded to two places, with no zeros added: 30000/1001 becomes "29.97 fps" and 24 stays "24
 * fps".
 */
export const frameRateText = (fps: number) => `${Math.round(fps * 100) / 100} fps`;

/** Undefined where the record doesn't say. */
export const soundText = ({ audio }: Pick<GeneratedImageMeta, "audio">) =>
  audio === undefined ? undefined : audio ? "Yes" : "No";
