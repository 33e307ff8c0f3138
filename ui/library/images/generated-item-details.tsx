/*
 * Lists the prompts and facts of one generated item beside its large view, and ends with the
 * footer that links to its conversation and downloads it. It holds no state: everything is read
 * from the item, and leaving is reported through a callback. Values that an item may lack are left
 * out or handed on as undefined, so the same layout serves pictures and clips.
 */
import type { GeneratedImage } from "@velmora/protocol/images";
import { formatUsd } from "../../client/format-usd.ts";
import { formatDate } from "../../client/time-format.ts";
import { imageExtension } from "../../conversation/media/image/use-image-actions.ts";
import {
  MediaDetailRow,
  MediaDetails,
  MediaDetailText,
} from "../../conversation/media/media-details.tsx";
import { formatPlayTime } from "../../conversation/media/media-times.ts";
import { frameRateText, soundText } from "../../conversation/media/video/video-details.tsx";
import { ItemFooter } from "./item-footer.tsx";

interface Props {
  item: GeneratedImage;
  /**
   * Handed on to the footer, which calls it when its link to the conversation is pressed. The
   * gallery closes its viewer with it.
   */
  onLeave: () => void;
}

/** All that is known of a picture or a clip. */
export function GeneratedItemDetails({ item, onLeave }: Props) {
  // Zero doesn't mean the same for all of these. A width of 0 stands for an unknown size and drops
  // that row, while a cost, length or duration of 0 is still shown; only undefined counts as
  // missing there.
  const { modelName, seconds, width, height, fps, seed, durationMs, costUsd } = item;
  return (
    <div className="flex flex-col gap-4">
      <MediaDetailText label="Prompt" text={item.prompt} />
      <MediaDetailText label="What the service made of it" text={item.revisedPrompt} />
      <MediaDetailText label="Negative prompt" text={item.negativePrompt} />
      <MediaDetails
        rows={
          <>
            <MediaDetailRow label="Model">{modelName}</MediaDetailRow>
            <MediaDetailRow label="Length">
              {seconds === undefined ? undefined : formatPlayTime(seconds)}
            </MediaDetailRow>
            {width > 0 && <MediaDetailRow label="Size">{`${width}×${height}`}</MediaDetailRow>}
            <MediaDetailRow label="Frame rate">{fps && frameRateText(fps)}</MediaDetailRow>
            {item.kind === "video" && (
              <MediaDetailRow label="Sound">{soundText(item)}</MediaDetailRow>
            )}
            <MediaDetailRow label="Seed">{seed}</MediaDetailRow>
            <MediaDetailRow label="Took">
              {durationMs === undefined ? undefined : formatSeconds(durationMs)}
            </MediaDetailRow>
            {costUsd !== undefined && (
              <MediaDetailRow label="Cost">
                {formatUsd(costUsd)}
                {item.costEstimated && <span className="text-muted"> estimate</span>}
              </MediaDetailRow>
            )}
            <MediaDetailRow label="Made">{formatDate(item.createdAt)}</MediaDetailRow>
          </>
        }
      >
        <ItemFooter
          item={item}
          fileName={`${item.id}.${imageExtension(item.mime)}`}
          onLeave={onLeave}
        />
      </MediaDetails>
    </div>
  );
}

/**
 * One decimal below ten seconds, none from there on: 2340 gives "2.3 s" and 12400 gives "12 s".
 */
const formatSeconds = (ms: number) => `${(ms / 1000).toFixed(ms < 10_000 ? 1 : 0)} s`;
