/*
 * Stacks a picture, a canvas of the same proportions and the ring of the brush in one focusable
 * box. The picture reports its natural size through onPicture when it has loaded, and the canvas
 * appears only once a painting is passed in. Keys are handled on the box and the pointer on the
 * canvas, both with handlers from the same brush.
 */
import type { Ref, RefObject } from "react";
import type { MediaShape } from "../media-shape.ts";
import type { MaskPainting } from "./mask-painting.ts";
import type { useBrush } from "./use-brush.ts";

interface Props {
  ref: Ref<HTMLDivElement>;
  src: string;
  alt: string;
  painting: MaskPainting | null;
  screen: RefObject<HTMLCanvasElement | null>;
  brush: ReturnType<typeof useBrush>;
  onPicture: (size: MediaShape) => void;
  onMissing: () => void;
  describedBy: string;
}

/** The picture with what is painted on it, as large as there is room for. */
export function PaintingArea(props: Props) {
  const { ref, src, alt, painting, screen, brush, onPicture, onMissing, describedBy } = props;
  // Without a painting the box is a square of 1 by 1, so the divisions below have no zero in them.
  const { width, height } = painting?.size ?? { width: 1, height: 1 };
  const { ring } = brush;
  // The ring is measured in mask pixels, and as a share it fits however large the box is shown:
  // 256 of 1024 is 25%.
  const percent = (part: number, whole: number) => `${(part / whole) * 100}%`;
  const shown = ({ naturalWidth, naturalHeight }: HTMLImageElement) =>
    onPicture({ width: naturalWidth, height: naturalHeight });
  return (
    <div className="@container-[size] grid size-full place-items-center">
      <div
        ref={ref}
        {...brush.keys}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: one paints in it with the keys
        tabIndex={0}
        role="application"
        aria-roledescription="painting canvas"
        aria-label="The image. Paint the part to change."
        aria-describedby={describedBy}
        style={{
          aspectRatio: `${width} / ${height}`,
          width: `min(100cqw, 100cqh * ${width / height})`,
        }}
        className="relative overflow-hidden rounded-md bg-fill-ghost-hover outline-offset-3"
      >
        <img
          ref={(element) => {
            // A picture can be complete before its load event is listened for, so its size is read
            // here too. A natural width of 0 means that it failed to load, and an existing
            // painting means that the size is known.
            if (element?.complete && element.naturalWidth && !painting) shown(element);
          }}
          src={src}
          alt={alt}
          draggable={false}
          onLoad={(event) => shown(event.currentTarget)}
          onError={onMissing}
          className="size-full select-none"
        />
        {painting && (
          <canvas
            ref={screen}
            {...brush.pointer}
            width={width}
            height={height}
            className="absolute inset-0 size-full cursor-none touch-none"
          />
        )}
        {ring && (
          <span
            aria-hidden
            style={{
              left: percent(ring.at.x, width),
              top: percent(ring.at.y, height),
              width: percent(ring.diameter, width),
            }}
            className="pointer-events-none absolute aspect-square -translate-1/2 rounded-full border border-[white] shadow-[0_0_0_1px_black,inset_0_0_0_1px_black]"
          />
        )}
      </div>
    </div>
  );
}
