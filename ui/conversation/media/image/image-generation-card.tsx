/*
 * Draws one image call from its start to its end: empty cells and preview frames while it runs,
 * then the pictures in the same grid, or a note when it failed. Nearly everything is worked out
 * anew on each render from the call, its progress and its result. The card's own state holds only
 * what loading reveals, namely the shapes of the pictures and whether one has landed. Tiles and
 * viewer go by the same index into the list of pictures, so a tile opens the viewer at its own
 * picture.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { useState } from "react";
import { blobUrl } from "../../../client/blob-url.ts";
import { classNames } from "../../../kit/class-names.ts";
import { ImageViewer } from "../../../kit/image-viewer.tsx";
import { reducedMotionClass } from "../../../kit/motion-classes.ts";
import type { MediaCardProps } from "../../cards/turn-cards.ts";
import { asRecord, asString, toolResultPlainText } from "../../steps/tool-call-input.ts";
import { MediaActionButtons } from "../media-actions.tsx";
import { classifyMediaFailure } from "../media-failure.ts";
import { MediaFailureNote } from "../media-failure-note.tsx";
import { imageProgressText, previewBlur, progressFraction } from "../media-progress.ts";
import { MediaProgressBar } from "../media-progress-bar.tsx";
import { expectedShape, type MediaShape, recordedShape } from "../media-shape.ts";
import { MediaSheen } from "../media-sheen.tsx";
import { MediaStatus } from "../media-status.tsx";
import { MediaTileActions } from "../media-tile-actions.tsx";
import { PromptCaption } from "../prompt-caption.tsx";
import { shortPrompt } from "../short-prompt.ts";
import { useArrived } from "../use-arrived.ts";
import { useMediaViewer } from "../use-media-viewer.ts";
import { ImageDetails } from "./image-details.tsx";
import { ImageGrid } from "./image-grid.tsx";
import { expectedImageCount, imageResultsOf, missingImagesNote } from "./image-results.ts";
import { ImageTile } from "./image-tile.tsx";
import { PreviewFrames } from "./preview-frames.tsx";
import { type ImageActionEvents, useImageActions } from "./use-image-actions.ts";
import { usePreviewFrames } from "./use-preview-frames.ts";

const SQUARE = { width: 1, height: 1 };

/** Pictures that the agent makes: how they get on, and then the pictures themselves. */
export function ImageGenerationCard({ step, waiting }: MediaCardProps) {
  const { call, result, progress } = step;
  const arrived = useArrived(step.running);
  // Set by the first tile that reports it and not reset afterwards; the preview frames are told
  // through it that a real picture is there.
  const [landed, setLanded] = useState(false);
  // Kept by picture id and filled by the tiles. The grid and the details in the viewer use a shape
  // from here when the picture has none on record.
  const [loadedShapes, setLoadedShapes] = useState<Readonly<Record<string, MediaShape>>>({});
  const viewer = useMediaViewer();
  const frames = usePreviewFrames(progress, landed);

  const images = imageResultsOf(call, result, progress);
  const [firstImage] = images;
  // Pictures may come with the progress while the step still runs. From the first one on the card
  // no longer counts as pending, and the caption takes the place of the status.
  const isPending = step.running && !firstImage;
  // Neither running nor any picture means failure. Where there is no result to read, the text
  // "Stopped." is classified in its place.
  const failure =
    firstImage || isPending
      ? null
      : classifyMediaFailure(result ? toolResultPlainText(result) : "Stopped.");
  // An empty prompt on the picture also falls back to the one in the call, which ?? wouldn't do.
  const prompt = firstImage?.prompt || asString(asRecord(call.input).prompt);
  // A stopped call that has preview frames goes on to the grid and keeps them, with the note
  // below. Any other failure shows the note and the prompt alone.
  if (failure && !(failure.kind === "stopped" && frames.length > 0)) {
    return (
      <figure className="flex flex-col gap-1">
        <MediaFailureNote failure={failure} />
        <PromptCaption prompt={prompt} />
      </figure>
    );
  }

  const expected = expectedShape(call, progress, SQUARE);
  const count = expectedImageCount(call, progress);
  // Before the first picture there is a cell for each one expected, and afterwards one for each
  // that came. With four expected and three back, the grid goes from four cells to three. A shape
  // comes from the record, else from loading, else from what was expected.
  const shapes = firstImage
    ? images.map((image) => recordedShape(image) ?? loadedShapes[image.id] ?? expected)
    : Array.from({ length: count }, () => expected);
  // Undefined when nothing is pending, which removes the progress bars. The blur of a stopped call
  // then goes by the fraction of its last frame.
  const fraction = isPending ? progressFraction(progress) : undefined;
  const missing = missingImagesNote(result);

  return (
    <figure className="flex flex-col gap-2">
      <ImageGrid
        shapes={shapes}
        entering={arrived && !firstImage}
        cell={(index) => {
          // Undefined while the call is pending, as the cells are then only places kept free.
          const image = images[index];
          // Preview frames appear in the first cell alone, however many pictures are expected; the
          // other cells show the sheen meanwhile.
          const hasFrames = index === 0 && frames.length > 0;
          return (
            <>
              {hasFrames && (
                <PreviewFrames
                  frames={frames}
                  blur={firstImage ? 0 : previewBlur(fraction ?? frames.at(-1)?.fraction)}
                />
              )}
              {isPending && !hasFrames && !(waiting && !progress) && <MediaSheen />}
              {image && (
                <ImageTile
                  key={image.blob}
                  image={image}
                  position={images.length > 1 ? ` ${index + 1} of ${images.length}` : ""}
                  arrived={arrived}
                  onShape={(shape) => setLoadedShapes((all) => ({ ...all, [image.id]: shape }))}
                  onLanded={() => setLanded(true)}
                  onOpen={() => viewer.open(index, false)}
                />
              )}
              {fraction !== undefined && (
                <MediaProgressBar
                  fraction={fraction}
                  label={count > 1 ? `Making image ${index + 1} of ${count}` : "Making the image"}
                />
              )}
              <span className="pointer-events-none absolute inset-0 rounded-lg inset-ring inset-ring-(--vm-border-subtle)" />
              {image && <TileActions image={image} onDetails={() => viewer.open(index, true)} />}
            </>
          );
        }}
      />
      <figcaption>
        {isPending ? (
          <MediaStatus phase={progress?.phase} text={imageProgressText(progress, count, waiting)} />
        ) : failure ? (
          <MediaFailureNote failure={failure} />
        ) : (
          <div className={classNames(arrived && ["animate-phase-in", reducedMotionClass])}>
            <PromptCaption prompt={prompt} revised={firstImage?.revisedPrompt} />
          </div>
        )}
        {missing !== null && (
          <p className="mt-1 text-sm text-secondary wrap-anywhere">
            The rest didn’t come back: {missing}
          </p>
        )}
      </figcaption>
      <span role="status" className="sr-only">
        {images.length > 1 ? `${images.length} images ready` : firstImage && "Image ready"}
      </span>
      {viewer.wasOpened && (
        <ImageViewer
          images={images.map(({ blob, prompt: alt }) => ({
            src: blobUrl(blob),
            alt: shortPrompt(alt),
          }))}
          index={viewer.index}
          onIndexChange={viewer.show}
          actions={(index) => {
            const image = images[index];
            // The key gives each picture its own instance, so state in the actions doesn't carry
            // over when the viewer moves on to the next.
            return image && <ViewerActions key={image.id} image={image} {...viewer.events} />;
          }}
          details={(index) => {
            const image = images[index];
            return image && <ImageDetails image={image} loaded={loadedShapes[image.id]} />;
          }}
          detailsOpen={viewer.hasDetails}
          onDetailsOpenChange={viewer.setHasDetails}
          finalFocus={viewer.finalFocus}
        />
      )}
    </figure>
  );
}

/**
 * Both classes split at the same tile width: a tile of 200px hides the buttons and one of 300px
 * hides the menu. The two numbers have to change together, or some widths would show both or
 * neither.
 */
const fit = { buttons: "@max-[239px]/tile:hidden", menu: "@min-[239px]/tile:hidden" };

/**
 * A component of its own because it calls a hook, which the cell callback can't do: the number of
 * cells changes between renders.
 */
function TileActions({ image, onDetails }: { image: GeneratedImageMeta; onDetails: () => void }) {
  const actions = useImageActions(image, { onDetails });
  return <MediaTileActions actions={actions} menuLabel="Image actions" fit={fit} />;
}

function ViewerActions({ image, ...events }: ImageActionEvents & { image: GeneratedImageMeta }) {
  const actions = useImageActions(image, events);
  return <MediaActionButtons actions={actions} size="lg" floating tooltip="bottom" />;
}
