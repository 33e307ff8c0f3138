/*
 * Builds the list of actions for one picture, in a fixed order from copying to details. Download
 * is there in every case; the others depend on what the browser can do, on what surrounds the
 * component, or on a callback, and are left out where that is absent. The hook also holds the
 * short-lived state that turns Copy into Copied.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { Brush, Check, Copy, Download, ImagePlus, Info } from "lucide-react";
import { use, useEffect, useState } from "react";
import { toast } from "sonner";
import { blobUrl, saveBlob } from "../../../client/blob-url.ts";
import { toastError } from "../../../client/toast-error.ts";
import { useAreaEdit } from "../area/area-edit-context.ts";
import { ComposerControlContext } from "../composer-control.ts";
import type { MediaAction } from "../media-actions.tsx";
import { mediaFileName } from "../media-file-name.ts";
import { imageAsPng } from "./image-as-png.ts";

const COPIED_MS = 1500;
/**
 * Browsers leave out navigator.clipboard on pages without a secure context, which the optional
 * chaining allows for.
 */
const canCopyImages = () =>
  typeof ClipboardItem === "function" && typeof navigator.clipboard?.write === "function";

export interface ImageActionEvents {
  onDetails?: (() => void) | undefined;
  /** The picture is in the message box now. */
  onAttached?: (() => void) | undefined;
  /** The person goes on elsewhere. */
  onAway?: (() => void) | undefined;
}

/** What can be done with a picture in the place where it is shown. */
export function useImageActions(
  image: GeneratedImageMeta,
  { onDetails, onAttached, onAway }: ImageActionEvents,
): MediaAction[] {
  const composer = use(ComposerControlContext);
  const areaEdit = useAreaEdit();
  const [copied, setCopied] = useState(false);
  // A second copy while Copied still shows changes no state, so the first timer runs on and isn't
  // extended. The cleanup clears it on unmount.
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copied]);

  const copy = async () => {
    try {
      // Browsers allow it only within the click itself: the picture follows when it is ready.
      const item = new ClipboardItem({ "image/png": imageAsPng(blobUrl(image.blob)) });
      await navigator.clipboard.write([item]);
      setCopied(true);
    } catch {
      toast.error("The image could not be copied.");
    }
  };
  const download = () => void saveBlob(image.blob, imageFileName(image)).catch(toastError);

  const actions: MediaAction[] = [];
  if (canCopyImages()) {
    const label = copied ? "Copied" : "Copy";
    actions.push({ id: "copy", label, icon: copied ? Check : Copy, run: copy });
  }
  actions.push({ id: "download", label: "Download", icon: Download, run: download });
  if (composer) {
    // The focus function is called without its object, so it must not rely on this.
    const run = () => {
      composer.attach(image);
      (onAttached ?? composer.focus)();
    };
    actions.push({ id: "reference", label: "Use as reference", icon: ImagePlus, run });
  }
  if (areaEdit) {
    const run = () => {
      areaEdit.open(image);
      onAway?.();
    };
    actions.push({ id: "area", label: "Change an area", icon: Brush, run });
  }
  if (onDetails) actions.push({ id: "details", label: "Details", icon: Info, run: onDetails });
  return actions;
}

const imageFileName = (image: GeneratedImageMeta) =>
  mediaFileName(image, "image", imageExtension(image.mime));

/**
 * The part after the slash serves as the extension: image/webp gives webp, and a type without a
 * slash gives png.
 */
export const imageExtension = (mime: string) =>
  mime === "image/jpeg" ? "jpg" : (mime.split("/")[1] ?? "png");
