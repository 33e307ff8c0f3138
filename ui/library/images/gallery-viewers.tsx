/*
 * Shows the opened gallery item in the viewer for its kind: one for images, one for videos and a
 * dialog for sounds. The parent owns which item is open, as an index into the whole list. The list
 * is split by kind here, and each viewer counts within its own part, so an index is mapped back
 * through positions before it reaches the parent. An item has one kind, so at most one of the
 * three is open at a time. The area edit has its own state and outlives the viewer it was started
 * from.
 */
import type { GeneratedImage } from "@velmora/protocol/images";
import { Brush, Download, ImagePlus } from "lucide-react";
import { useState } from "react";
import { blobUrl, saveBlob } from "../../client/blob-url.ts";
import { toastError } from "../../client/toast-error.ts";
import { videoExtension } from "../../conversation/media/video/use-video-actions.ts";
import { IconButton, type IconButtonProps } from "../../kit/icon-button.tsx";
import { ImageViewer } from "../../kit/image-viewer.tsx";
import { VideoViewer } from "../../kit/video-viewer.tsx";
import { GeneratedItemDetails } from "./generated-item-details.tsx";
import { LibraryAreaEdit } from "./library-area-edit.tsx";
import { shownOfKind } from "./shown-of-kind.ts";
import { SoundDialog } from "./sound-dialog.tsx";
import { useAddImageToNewChat } from "./use-add-image-to-new-chat.ts";

interface Props {
  items: readonly GeneratedImage[];
  /** In the whole list, or null for none. */
  opened: number | null;
  onOpenedChange: (index: number | null) => void;
}

/** One thing of the gallery, large and with its details. One goes on to others of its kind. */
export function GalleryViewers({ items, opened, onOpenedChange }: Props) {
  const [hasDetails, setHasDetails] = useState(true);
  // Stays set when the edit closes: only isChanging goes false, so the overlay remains mounted and
  // is told to close instead of vanishing.
  const [toChange, setToChange] = useState<GeneratedImage | null>(null);
  const [isChanging, setIsChanging] = useState(false);
  const addToNewChat = useAddImageToNewChat();
  const close = () => onOpenedChange(null);

  // The result of map has no fixed length for the type checker; the cast says there are three, in
  // the order of the kinds listed.
  const [images, videos, sounds] = (["image", "video", "audio"] as const).map((kind) =>
    shownOfKind(items, opened, kind),
  ) as [Shown, Shown, Shown];
  const viewer = ({ items: shown, positions, index }: Shown) => ({
    index,
    // For a video and then two images, the images have positions [1, 2]. Opened 2 is index 1 among
    // them, and a step back to index 0 reports 1 to the parent.
    onIndexChange: (next: number | null) =>
      onOpenedChange(next === null ? null : (positions[next] ?? null)),
    details: (at: number) => {
      const item = shown[at];
      return item && <GeneratedItemDetails item={item} onLeave={close} />;
    },
    detailsOpen: hasDetails,
    onDetailsOpenChange: setHasDetails,
  });
  // Undefined unless the opened item is a sound, and that is what closes the dialog.
  const sound = sounds.index === null ? undefined : sounds.items[sounds.index];

  return (
    <>
      <ImageViewer
        {...viewer(images)}
        images={images.items.map(({ blob, prompt }) => ({ src: blobUrl(blob), alt: prompt }))}
        actions={(at) => {
          const image = images.items[at];
          if (!image) return null;
          return (
            <>
              <IconButton
                {...actionLook}
                icon={ImagePlus}
                label="Use as reference"
                onClick={async () => {
                  // Also resolves when the draft isn't ready and only a message was shown, so the
                  // viewer closes then too.
                  await addToNewChat(image);
                  close();
                }}
              />
              {image.sessionId && image.sessionMode && (
                <IconButton
                  {...actionLook}
                  icon={Brush}
                  label="Change an area"
                  onClick={() => {
                    // The picture is copied into state because close() clears the opened index.
                    setToChange(image);
                    setIsChanging(true);
                    close();
                  }}
                />
              )}
            </>
          );
        }}
      />
      <VideoViewer
        {...viewer(videos)}
        videos={videos.items.map(({ blob, prompt, width, height }) => ({
          src: blobUrl(blob),
          alt: prompt,
          width,
          height,
        }))}
        actions={(at) => {
          const video = videos.items[at];
          return video && <DownloadVideoButton video={video} />;
        }}
      />
      <SoundDialog sound={sound} onClose={close} />
      {toChange && (
        <LibraryAreaEdit image={toChange} open={isChanging} onClose={() => setIsChanging(false)} />
      )}
    </>
  );
}

type Shown = ReturnType<typeof shownOfKind>;

const actionLook: Pick<IconButtonProps, "floating" | "size" | "tooltip"> = {
  size: "lg",
  floating: true,
  tooltip: "bottom",
};

function DownloadVideoButton({ video: { id, blob, mime } }: { video: GeneratedImage }) {
  const download = () => saveBlob(blob, `${id}.${videoExtension(mime)}`).catch(toastError);
  return <IconButton {...actionLook} icon={Download} label="Download" onClick={download} />;
}
