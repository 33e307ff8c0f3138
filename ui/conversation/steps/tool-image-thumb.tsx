/*
 * Draws one picture as a small cropped button. Resting the pointer on it for a quarter of a second
 * opens a larger preview above it, bounded by the window's size, with the tool and the picture's
 * place below. A click is left to the caller through `onOpen`. Both sizes use the same `src`.
 */
import { PreviewCard } from "@base-ui/react/preview-card";
import { classNames } from "../../kit/class-names.ts";
import {
  popoverPositionerClass,
  popupCollisionPadding,
  popupSurfaceClass,
  popupTransitionClasses,
} from "../../kit/popup-rules.ts";
import type { ToolImage } from "./tool-images.ts";

interface Props {
  readonly image: ToolImage;
  /** Counted from one. */
  readonly position: number;
  /**
   * Counts the pictures that the strip leaves out too: of five, it shows three, placed 3, 4 and 5
   * of 5.
   */
  readonly total: number;
  /**
   * Carries no index; the strip binds the zero-based one for its viewer.
   */
  readonly onOpen: () => void;
}

/** A small picture that shows itself larger under the pointer. */
export function ToolImageThumb({ image, position, total, onOpen }: Props) {
  const { src, alt, tool } = image;
  // Serves both the button's label and the caption. The small picture has an empty `alt` because
  // that label already names it.
  const place = `${position} of ${total}`;
  return (
    <PreviewCard.Root>
      <PreviewCard.Trigger
        delay={250}
        closeDelay={100}
        render={
          <button
            type="button"
            aria-label={`${tool} image ${place}`}
            className="h-6 w-8 shrink-0 overflow-hidden rounded-xs inset-ring inset-ring-border"
            onClick={onOpen}
          />
        }
      >
        <img src={src} alt="" loading="lazy" className="size-full object-cover" />
      </PreviewCard.Trigger>
      <PreviewCard.Portal>
        <PreviewCard.Positioner
          side="top"
          align="end"
          sideOffset={8}
          collisionPadding={popupCollisionPadding}
          className={popoverPositionerClass}
        >
          <PreviewCard.Popup
            aria-label="Image preview"
            className={classNames(popupSurfaceClass, popupTransitionClasses, "p-1.5")}
          >
            <img
              src={src}
              alt={alt}
              className="max-h-[min(480px,60dvh)] max-w-[min(640px,calc(100vw-32px))] rounded-md"
            />
            <p className="flex justify-between gap-4 px-1 pt-1.5 text-sm text-muted">
              <span>{tool}</span>
              <span className="tabular-nums">{place}</span>
            </p>
          </PreviewCard.Popup>
        </PreviewCard.Positioner>
      </PreviewCard.Portal>
    </PreviewCard.Root>
  );
}
