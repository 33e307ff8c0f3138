/*
 * Draws one attachment as a square tile that can be opened and removed. The face is the preview
 * picture if there is one; otherwise it holds the name, a measure or the upload error, and a badge
 * with the type. A click sets one flag that both viewers read: an image with a preview opens in
 * the image viewer, everything else in the preview dialog. An image also gets a warning badge when
 * the model is known and has no vision.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import { EyeOff, FileText, X } from "lucide-react";
import { useState } from "react";
import type { ComposerAttachment } from "../../client/attachment-store.ts";
import { isInlineImageMime } from "../../client/file-types.ts";
import { Badge } from "../../kit/badge.tsx";
import { classNames } from "../../kit/class-names.ts";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { ImageViewer } from "../../kit/image-viewer.tsx";
import { Spinner } from "../../kit/spinner.tsx";
import { Tooltip } from "../../kit/tooltip.tsx";
import { attachmentMeasure, attachmentType } from "./attachment-facts.ts";
import { AttachmentPreviewDialog } from "./attachment-preview-dialog.tsx";

export interface AttachmentTileProps {
  attachment: ComposerAttachment;
  /** The model that will answer. */
  model: ModelInfo | undefined;
  /**
   * Its button is a sibling of the one that opens the tile, not a child, so removing a file does
   * not open it as well.
   */
  onRemove: () => void;
}

/** A file that goes along with the message. */
export function AttachmentTile({ attachment, model, onRemove }: AttachmentTileProps) {
  // The image viewer takes an index instead of a flag: 0 while open, null while closed. Its list
  // holds a single picture, so a change of index can be treated as closing.
  const [isOpen, setIsOpen] = useState(false);
  // A preview is enough to open the tile while the upload still runs. Without one the button waits
  // for "ready", so a file that is uploading or has failed stays disabled.
  const { name, mime, status, preview, error } = attachment;
  // Kept apart from the check for a preview, since the vision warning depends on the media type
  // alone.
  const isImage = isInlineImageMime(mime);
  // Comparing with `undefined` also narrows `preview` to a string, which the viewer's `src` relies
  // on.
  const opensAsImage = isImage && preview !== undefined;
  return (
    <div
      className={classNames(
        "group/tile relative size-[120px] shrink-0 overflow-hidden rounded-lg border bg-surface",
        status === "error" && "border-danger",
      )}
    >
      <button
        type="button"
        aria-label={`Open ${name}`}
        disabled={preview === undefined && status !== "ready"}
        onClick={() => setIsOpen(true)}
        className={classNames(
          "flex size-full flex-col items-start text-left",
          status === "uploading" && "opacity-40",
        )}
      >
        {preview ? (
          <img src={preview} alt="" className="size-full object-cover" />
        ) : (
          <span className="flex size-full flex-col gap-1 p-2.5">
            <span className="line-clamp-2 font-name [overflow-wrap:anywhere]">{name}</span>
            <span
              className={classNames(
                "line-clamp-2 text-sm",
                status === "error" ? "text-danger-text" : "text-muted",
              )}
            >
              {status === "error" ? error : attachmentMeasure(attachment)}
            </span>
            <Badge className="mt-auto">
              {mime === "application/pdf" && <Icon icon={FileText} className="mr-1 size-3" />}
              {attachmentType(attachment)}
            </Badge>
          </span>
        )}
      </button>
      {status === "uploading" && (
        <span className="absolute inset-0 grid place-items-center">
          <Spinner label={`Uploading ${name}`} />
        </span>
      )}
      {isImage && model && !model.capabilities.vision && (
        <Tooltip
          content={`${model.displayName} can’t see images; it will be told an image was attached.`}
        >
          <span className="absolute bottom-1.5 left-1.5">
            <Badge tone="warning">
              <Icon icon={EyeOff} className="size-3" label="Can’t be seen" />
            </Badge>
          </span>
        </Tooltip>
      )}
      <IconButton
        floating
        variant="secondary"
        size="xs"
        icon={X}
        label={`Remove ${name}`}
        onClick={onRemove}
        className="absolute top-1 right-1 opacity-0 group-hover/tile:opacity-100 group-focus-within/tile:opacity-100 pointer-coarse:opacity-100"
      />
      {opensAsImage ? (
        <ImageViewer
          images={[{ src: preview, alt: name }]}
          index={isOpen ? 0 : null}
          onIndexChange={() => setIsOpen(false)}
        />
      ) : (
        <AttachmentPreviewDialog attachment={attachment} open={isOpen} onOpenChange={setIsOpen} />
      )}
    </div>
  );
}
