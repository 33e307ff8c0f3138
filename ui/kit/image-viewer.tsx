/*
 * Shows one picture of a list in a full-window frame and lets it be zoomed, panned and paged. The
 * parent owns `index`, where null means closed; paging and closing both go back through
 * `onIndexChange`. Keys, wheel, gestures and buttons all act on the one view held by
 * `usePictureZoom`, which is drawn as a CSS transform on the image. A change of the shown picture
 * resets that view to fit.
 */
import { type KeyboardEvent, useEffect, useRef } from "react";
import { classNames } from "./class-names.ts";
import { isCommandKey } from "./is-command-key.ts";
import { usePictureZoom } from "./use-picture-zoom.ts";
import { useShownEntry } from "./use-shown-entry.ts";
import { useZoomGestures } from "./use-zoom-gestures.ts";
import { ViewerFrame, type ViewerProps } from "./viewer-frame.tsx";
import { ViewerPaging } from "./viewer-paging.tsx";
import { ZoomControls } from "./zoom-controls.tsx";
import { clampPan, FIT_VIEW, isZoomed, wheelZoom } from "./zoom-view.ts";

export interface ImageViewerProps extends ViewerProps {
  images: readonly { src: string; alt?: string }[];
}

/**
 * A factor, not an amount: two steps in from scale 1 give 1.5, then 2.25, and two steps out lead
 * back to 1.
 */
const ZOOM_STEP = 1.5;
const KEY_PAN = 80;
const LINE_HEIGHT = 16;

/**
 * The offsets move the picture, not the viewpoint: ArrowRight shifts it 80 px to the left, which
 * brings more of its right side into sight.
 */
const panKeys: Record<string, { x: number; y: number } | undefined> = {
  ArrowLeft: { x: KEY_PAN, y: 0 },
  ArrowRight: { x: -KEY_PAN, y: 0 },
  ArrowUp: { x: 0, y: KEY_PAN },
  ArrowDown: { x: 0, y: -KEY_PAN },
};

/** Pictures over the whole window, which zoom by wheel, pinch, double click, keys and buttons. */
export function ImageViewer({
  images,
  index,
  onIndexChange,
  details,
  detailsOpen = false,
  ...frame
}: ImageViewerProps) {
  const stage = useRef<HTMLDivElement>(null);
  const picture = useRef<HTMLImageElement>(null);
  const zoom = usePictureZoom(stage, picture);
  const gestures = useZoomGestures(zoom);
  const shown = useShownEntry(index, images.length);
  const image = images[shown];
  const zoomed = isZoomed(zoom.view);
  const hasPanel = Boolean(details) && detailsOpen;

  const close = () => onIndexChange(null);
  // Stops at both ends instead of wrapping round: with three pictures, going on from index 2 asks
  // for 3 and is ignored.
  const go = (next: number) => {
    if (next >= 0 && next < images.length) onIndexChange(next);
  };

  // Each picture starts as a whole, however it came to be shown.
  const { show } = zoom;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another picture, another view
  useEffect(() => show(FIT_VIEW, false), [shown, show]);

  // Returns the action instead of running it, so the key handler can tell whether a key means
  // something here and suppress the browser's default just for those.
  const command = (event: KeyboardEvent): (() => void) | undefined => {
    const { current, zoomTo, limit } = zoom;
    if (event.key === "+" || event.key === "=") return () => zoomTo(current().scale * ZOOM_STEP);
    if (event.key === "-" || event.key === "_") return () => zoomTo(current().scale / ZOOM_STEP);
    if (event.key === "0") return () => show(FIT_VIEW, true);
    const step = panKeys[event.key];
    // Must come before the paging keys: a zoomed picture pans with all four arrows, while at fit
    // Left and Right turn the page and Up and Down do nothing.
    if (step && isZoomed(current())) {
      const { scale, x, y } = current();
      return () => show(limit({ scale, x: x + step.x, y: y + step.y }, clampPan), true);
    }
    if (event.key === "ArrowLeft") return () => go(shown - 1);
    if (event.key === "ArrowRight") return () => go(shown + 1);
    return undefined;
  };

  return (
    <ViewerFrame
      {...frame}
      label="Image"
      open={index !== null && images.length > 0}
      onClose={close}
      shown={shown}
      details={details}
      detailsOpen={detailsOpen}
      detailsClassName="narrow:max-h-[55dvh]"
      onKeyDown={(event) => {
        const run = isCommandKey(event) ? command(event) : undefined;
        if (!run) return;
        event.preventDefault();
        run();
      }}
    >
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the viewer has the keys */}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the buttons do the same */}
      <div
        ref={(element) => {
          // The element is kept for the zoom hook, and the returned cleanup lets React detach the
          // wheel listener when the element goes or this callback is replaced.
          stage.current = element;
          return element ? listenToWheel(element, zoom) : undefined;
        }}
        {...gestures.handlers}
        onClick={(event) => {
          // A click on the picture has another target and keeps the viewer open; the moved check
          // keeps the end of a drag from closing it.
          if (event.target === event.currentTarget && !gestures.hasMoved()) close();
        }}
        className={classNames(
          "absolute inset-0 grid touch-none place-items-center overflow-hidden",
          hasPanel && "pr-88 pl-4 narrow:px-0",
        )}
      >
        {image && (
          <img
            ref={picture}
            key={image.src}
            src={image.src}
            alt={image.alt ?? ""}
            draggable={false}
            style={{
              transform: `translate(${zoom.view.x}px, ${zoom.view.y}px) scale(${zoom.view.scale})`,
            }}
            className={classNames(
              "max-h-[90dvh] max-w-[min(90vw,100%)] rounded-md object-contain select-none",
              zoom.animated && "transition-transform duration-(--default-transition-duration)",
              zoomed && "cursor-grab will-change-transform active:cursor-grabbing",
            )}
          />
        )}
      </div>
      <ViewerPaging
        noun="image"
        shown={shown}
        count={images.length}
        detailsOpen={hasPanel}
        onGo={go}
      />
      {images.length > 1 && (
        <p className="pointer-events-none absolute bottom-6 left-1/2 -translate-x-1/2 rounded-md bg-surface-popover px-2 py-1 text-sm text-secondary tabular-nums shadow-popover narrow:hidden">
          {`${shown + 1} of ${images.length}`}
        </p>
      )}
      <ZoomControls
        percent={zoom.percent}
        zoomed={zoomed}
        onFit={() => show(FIT_VIEW, true)}
        onZoomIn={() => zoom.zoomTo(zoom.current().scale * ZOOM_STEP)}
        onZoomOut={() => zoom.zoomTo(zoom.current().scale / ZOOM_STEP)}
      />
    </ViewerFrame>
  );
}

type Zoom = ReturnType<typeof usePictureZoom>;

/** React's own wheel handlers can't keep the page from scrolling or zooming. */
function listenToWheel(stage: HTMLElement, { current, zoomTo, stagePoint }: Zoom): () => void {
  const turn = (event: WheelEvent) => {
    event.preventDefault();
    // Some wheels report lines instead of pixels; 3 lines become 48 px, so both kinds zoom at a
    // similar pace.
    const isLines = event.deltaMode === WheelEvent.DOM_DELTA_LINE;
    const delta = event.deltaY * (isLines ? LINE_HEIGHT : 1);
    // Browsers report a trackpad pinch as a wheel event with `ctrlKey` set, so the flag is passed
    // on. The zoom is centred on the pointer and not animated, as these events come in quick
    // succession.
    zoomTo(wheelZoom(current().scale, delta, event.ctrlKey), {
      at: stagePoint({ x: event.clientX, y: event.clientY }),
      animated: false,
    });
  };
  // Without `passive: false` the browser may ignore `preventDefault` and scroll or zoom the page
  // as well.
  stage.addEventListener("wheel", turn, { passive: false });
  return () => stage.removeEventListener("wheel", turn);
}
