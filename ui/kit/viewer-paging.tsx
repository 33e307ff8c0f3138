/*
 * Draws the Previous and Next buttons of a viewer and reports the wanted index without keeping one
 * itself.
 */
import { ChevronLeft, ChevronRight } from "lucide-react";
import { classNames } from "./class-names.ts";
import { IconButton } from "./icon-button.tsx";

interface ViewerPagingProps {
  /** "image" or "video". */
  noun: string;
  /**
   * Counts from zero: with three entries, 0 disables Previous and 2 disables Next, so paging stops
   * at both ends instead of wrapping around.
   */
  shown: number;
  count: number;
  /**
   * Moves Next to the left, clear of the details panel, except in the narrow layout.
   */
  detailsOpen: boolean;
  onGo: (index: number) => void;
}

/** The buttons at both sides; a single entry has none. */
export function ViewerPaging({ noun, shown, count, detailsOpen, onGo }: ViewerPagingProps) {
  if (count < 2) return null;
  return (
    <>
      <IconButton
        icon={ChevronLeft}
        label={`Previous ${noun}`}
        size="lg"
        iconSize="md"
        floating
        tooltip="right"
        disabled={shown === 0}
        onClick={() => onGo(shown - 1)}
        className="absolute top-1/2 left-4 -translate-y-1/2"
      />
      <IconButton
        icon={ChevronRight}
        label={`Next ${noun}`}
        size="lg"
        iconSize="md"
        floating
        tooltip="left"
        disabled={shown === count - 1}
        onClick={() => onGo(shown + 1)}
        className={classNames(
          "absolute top-1/2 right-4 -translate-y-1/2",
          detailsOpen && "right-88 narrow:right-4",
        )}
      />
    </>
  );
}
