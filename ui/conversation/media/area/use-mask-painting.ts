/*
 * Keeps the painting of one picture and shows it in colour on a second canvas. The painting is
 * changed in place, which React can't notice, so change copies the undo count into state and asks
 * for a repaint after each act. Before start has made a painting, change does nothing.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import type { MediaShape } from "../media-shape.ts";
import { fitMaskSize } from "./mask-geometry.ts";
import { MASK_OVERLAY_COLOR } from "./mask-overlay.ts";
import { MaskPainting } from "./mask-painting.ts";

/** What is painted on a picture, and the canvas over it that shows this in colour. */
export function useMaskPainting() {
  const [painting, setPainting] = useState<MaskPainting | null>(null);
  const [undoable, setUndoable] = useState(0);
  const screen = useRef<HTMLCanvasElement>(null);
  const frame = useRef(0);

  /** However often it is asked for, once for each frame that the screen shows. */
  const repaint = useCallback(() => {
    cancelAnimationFrame(frame.current);
    frame.current = requestAnimationFrame(() => {
      const context = screen.current?.getContext("2d");
      if (!context || !painting) return;
      const { width, height } = painting.size;
      context.clearRect(0, 0, width, height);
      context.drawImage(painting.canvas, 0, 0);
      // From here on a fill lands only where the copied mask has pixels, which swaps its white for
      // the tint. The painting's own canvas stays white.
      context.globalCompositeOperation = "source-in";
      context.fillStyle = MASK_OVERLAY_COLOR;
      context.fillRect(0, 0, width, height);
      context.globalCompositeOperation = "source-over";
    });
  }, [painting]);
  useEffect(() => () => cancelAnimationFrame(frame.current), []);

  return {
    painting,
    undoable,
    screen,
    start: useCallback((picture: MediaShape) => {
      // A painting that exists is kept, so a second report of the picture's size doesn't wipe the
      // strokes.
      setPainting((before) => before ?? new MaskPainting(fitMaskSize(picture)));
    }, []),
    change: (act: (painting: MaskPainting) => void) => {
      if (!painting) return;
      act(painting);
      setUndoable(painting.undoable);
      repaint();
    },
  };
}
