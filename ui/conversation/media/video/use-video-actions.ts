/*
 * Puts together the list of actions for a clip, which tiles and viewers then draw in their own
 * way. Download is always there; the others depend on the callbacks given and on whether a message
 * box is within reach. The order in which they are added is the order of the list.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { Download, ImagePlus, Info, Maximize2 } from "lucide-react";
import { use } from "react";
import { blobUrl, saveBlob } from "../../../client/blob-url.ts";
import { toastError } from "../../../client/toast-error.ts";
import { ComposerControlContext } from "../composer-control.ts";
import type { MediaAction } from "../media-actions.tsx";
import { mediaFileName } from "../media-file-name.ts";
import { firstFrameFile } from "./first-frame-file.ts";

export interface VideoActionEvents {
  onOpen?: (() => void) | undefined;
  onDetails?: (() => void) | undefined;
  /** Its first picture is in the message box now. */
  onAttached?: (() => void) | undefined;
}

/** What can be done with a clip in the place where it is shown. */
export function useVideoActions(
  video: GeneratedImageMeta,
  { onOpen, onDetails, onAttached }: VideoActionEvents,
): MediaAction[] {
  const composer = use(ComposerControlContext);
  // Undefined outside a composer context, and then the first frame isn't offered as a reference.
  const addFile = composer?.addFile;
  const download = () => void saveBlob(video.blob, videoFileName(video)).catch(toastError);

  const actions: MediaAction[] = [];
  if (onOpen) actions.push({ id: "open", label: "Open larger", icon: Maximize2, run: onOpen });
  actions.push({ id: "download", label: "Download", icon: Download, run: download });
  if (addFile) {
    const attach = async () => {
      // The frame is taken first, so if that fails nothing is added, `onAttached` isn't told and
      // the error goes to `toastError`.
      addFile(await firstFrameFile(blobUrl(video.blob)));
      // A caller with `onAttached` takes care of the focus itself, as the viewer does once it has
      // closed; without it the message box gets the focus at once. `focus` is called without its
      // object here, so it must not need `this`.
      (onAttached ?? composer.focus)();
    };
    actions.push({
      ...{ id: "reference", label: "Use first frame as reference", icon: ImagePlus },
      run: () => void attach().catch(toastError),
    });
  }
  if (onDetails) actions.push({ id: "details", label: "Details", icon: Info, run: onDetails });
  return actions;
}

const videoFileName = (video: GeneratedImageMeta) =>
  mediaFileName(video, "video", videoExtension(video.mime));

/**
 * Every type but WebM is saved as mp4.
 */
export const videoExtension = (mime: string) => (mime === "video/webm" ? "webm" : "mp4");
