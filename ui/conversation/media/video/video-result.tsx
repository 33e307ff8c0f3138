/*
 * Shows one video step of a turn, from its progress to the clip. While it runs, a tile of the
 * expected shape holds a preview or a sheen, with a progress bar once a share is known; the clip
 * then takes its place in the same tile. Tile and viewer build their actions from the same hook
 * but with different callbacks. A step that ended without a clip leaves a failure note and the
 * prompt.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { useState } from "react";
import { blobUrl } from "../../../client/blob-url.ts";
import { classNames } from "../../../kit/class-names.ts";
import { reducedMotionClass } from "../../../kit/motion-classes.ts";
import { VideoViewer } from "../../../kit/video-viewer.tsx";
import type { MediaCardProps } from "../../cards/turn-cards.ts";
import { asRecord, asString, toolResultPlainText } from "../../steps/tool-call-input.ts";
import { askedSeconds } from "../asked-seconds.ts";
import { madeMedia } from "../made-media.ts";
import { MediaActionButtons } from "../media-actions.tsx";
import { classifyMediaFailure } from "../media-failure.ts";
import { MediaFailureNote } from "../media-failure-note.tsx";
import { previewBlur, progressFraction, videoProgressText } from "../media-progress.ts";
import { MediaProgressBar } from "../media-progress-bar.tsx";
import { expectedShape, recordedShape } from "../media-shape.ts";
import { MediaSheen } from "../media-sheen.tsx";
import { MediaStatus } from "../media-status.tsx";
import { MediaTileActions } from "../media-tile-actions.tsx";
import { PromptCaption } from "../prompt-caption.tsx";
import { shortPrompt } from "../short-prompt.ts";
import { useArrived } from "../use-arrived.ts";
import { useMediaViewer } from "../use-media-viewer.ts";
import { useVideoActions, type VideoActionEvents } from "./use-video-actions.ts";
import { type LoadedVideo, VideoDetails } from "./video-details.tsx";
import { VideoTile } from "./video-tile.tsx";

const VIDEO_MAX_WIDTH_PX = 960;
/**
 * The shape handed to `expectedShape` for the time when neither the record nor the file gives a
 * size.
 */
const SCREEN = { width: 16, height: 9 };

/** A clip that the agent makes: how it gets on, and then the clip itself. */
export function VideoResult({ step, waiting }: MediaCardProps) {
  const { call, result, progress, running } = step;
  const arrived = useArrived(running);
  // Filled by the tile through `onShape`. It stands in for a size that the record lacks, and the
  // details also take the length from it.
  const [loaded, setLoaded] = useState<LoadedVideo>();
  const viewer = useMediaViewer();
  const video = madeMedia(step, "video");
  // An empty prompt in the record also falls back to the one in the call.
  const prompt = video?.prompt || asString(asRecord(call.input).prompt);

  // The step has ended with nothing to show. The hooks have to stay above this return, since a
  // running step can still come here.
  if (!video && !running) {
    const told = result ? toolResultPlainText(result) : "Stopped.";
    return (
      <figure className="flex flex-col gap-1">
        <MediaFailureNote failure={classifyMediaFailure(told, "video")} />
        <PromptCaption prompt={prompt} />
      </figure>
    );
  }

  // The record wins over the loaded file. This is kept apart from the expected shape because the
  // viewer gets it too, and a mere guess must not be passed on as the size of the clip.
  const known = (video && recordedShape(video)) ?? loaded;
  const { width, height } = known ?? expectedShape(call, progress, SCREEN);
  // The width is the height limit times this number, so a tall clip gets narrower instead of
  // higher than the limit. For 16 by 9 it is 1.7778, and a limit of 450px would give a width of
  // about 800px.
  const aspect = (width / height).toFixed(4);
  // Drives both the progress bar and how much the preview is blurred.
  const fraction = progressFraction(progress);
  // Dropped as soon as the clip is there, even if the last progress still holds one.
  const preview = video ? undefined : progress?.preview;
  return (
    <figure className="flex flex-col gap-2">
      <div
        style={{
          aspectRatio: `${width} / ${height}`,
          width: `min(100%, var(--vm-image-max-height) * ${aspect}, ${VIDEO_MAX_WIDTH_PX}px)`,
        }}
        className={classNames(
          "group/tile @container/tile relative overflow-hidden rounded-lg bg-fill-ghost-hover transition-[width] duration-300",
          arrived && ["animate-tile-in", reducedMotionClass],
        )}
      >
        {preview && (
          <img
            src={`data:${preview.mime};base64,${preview.data}`}
            alt=""
            style={{ filter: `blur(${previewBlur(fraction)}px)` }}
            className="absolute inset-0 size-full scale-104 object-cover"
          />
        )}
        {!video && !preview && !(waiting && !progress) && <MediaSheen />}
        {video && (
          <VideoTile key={video.blob} video={video} arrived={arrived} onShape={setLoaded} />
        )}
        {!video && fraction !== undefined && (
          <MediaProgressBar fraction={fraction} label="Making the video" />
        )}
        <span className="pointer-events-none absolute inset-0 rounded-lg inset-ring inset-ring-(--vm-border-subtle)" />
        {video && (
          <TileActions
            video={video}
            onOpen={() => viewer.open(0, false)}
            onDetails={() => viewer.open(0, true)}
          />
        )}
      </div>
      <figcaption>
        {video ? (
          <PromptCaption prompt={prompt} />
        ) : (
          <MediaStatus
            phase={progress?.phase}
            text={videoProgressText(progress, askedSeconds(call), waiting)}
          />
        )}
      </figcaption>
      <span role="status" className="sr-only">
        {video && "Video ready"}
      </span>
      {video && viewer.wasOpened && (
        <VideoViewer
          videos={[{ src: blobUrl(video.blob), alt: shortPrompt(video.prompt), ...known }]}
          index={viewer.index}
          onIndexChange={viewer.show}
          actions={() => <ViewerActions video={video} onAttached={viewer.events.onAttached} />}
          details={() => <VideoDetails video={video} loaded={loaded} />}
          detailsOpen={viewer.hasDetails}
          onDetailsOpenChange={viewer.setHasDetails}
          finalFocus={viewer.finalFocus}
        />
      )}
    </figure>
  );
}

/**
 * The callbacks decide which actions appear, so each place passes only those that make sense
 * there.
 */
type ActionsProps = VideoActionEvents & { video: GeneratedImageMeta };
/**
 * Both measure the width of the tile, not of the window, and change over at the same 299px: the
 * buttons go where the menu comes. The two widths must be changed together.
 */
const fit = { buttons: "@max-[299px]/tile:hidden", menu: "@min-[299px]/tile:hidden" };

/**
 * A component of its own, because the actions come from a hook and are needed only once there is a
 * clip. It gets no `onAttached`, so taking the first frame moves the focus straight to the message
 * box.
 */
function TileActions({ video, ...events }: ActionsProps) {
  const actions = useVideoActions(video, events);
  return <MediaTileActions actions={actions} menuLabel="Video actions" fit={fit} />;
}

/**
 * Gets neither `onOpen` nor `onDetails`, so the viewer doesn't offer to open itself again. Its
 * `onAttached` closes the viewer and notes that a frame was taken; `finalFocus` then sends the
 * focus to the message box.
 */
function ViewerActions({ video, ...events }: ActionsProps) {
  const actions = useVideoActions(video, events);
  return <MediaActionButtons actions={actions} size="lg" floating tooltip="bottom" />;
}
