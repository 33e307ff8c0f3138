/*
 * Keeps the zoom and shift of a picture within a stage. Each change ends in `show`, which stores
 * the view in a ref at once and then in state for drawing. `zoomTo` and `toggle` build on the ref,
 * so quick gestures add up even before React renders. Points are measured from the middle of the
 * stage's inner box, and `stagePoint` turns screen coordinates into these.
 */
import { type RefObject, useCallback, useRef, useState } from "react";
import {
  clampPan,
  doubleClickScale,
  FIT_VIEW,
  isZoomed,
  type Point,
  type Size,
  type ZoomView,
  zoomAbout,
} from "./zoom-view.ts";

/** The room inside the stage's padding, and the middle of it on the screen. */
function innerBox(stage: HTMLElement): Size & { centre: Point } {
  const { left, top } = stage.getBoundingClientRect();
  const style = getComputedStyle(stage);
  const [paddingTop, paddingRight, paddingBottom, paddingLeft] = [
    style.paddingTop,
    style.paddingRight,
    style.paddingBottom,
    style.paddingLeft,
  ].map(Number.parseFloat) as [number, number, number, number];
  // `clientWidth` includes the padding, so it is taken off: 840 with 20 on each side leaves 800.
  // With `left` at 100 the middle then lies at 100 + 20 + 400 = 520.
  const width = stage.clientWidth - paddingLeft - paddingRight;
  const height = stage.clientHeight - paddingTop - paddingBottom;
  return {
    width,
    height,
    centre: { x: left + paddingLeft + width / 2, y: top + paddingTop + height / 2 },
  };
}

/**
 * What is drawn: one state object, so view, animation and percent change in the same render.
 */
interface ShownView {
  view: ZoomView;
  animated: boolean;
  /** Of the picture's own size. */
  percent: number;
}

export type PictureZoom = ReturnType<typeof usePictureZoom>;

/** The zoom of the shown picture. Gestures read `current`, which is ahead of what is drawn. */
export function usePictureZoom(
  stage: RefObject<HTMLElement | null>,
  picture: RefObject<HTMLImageElement | null>,
) {
  // The newest view, written without waiting for a render.
  const latest = useRef(FIT_VIEW);
  const [shown, setShown] = useState<ShownView>({ view: FIT_VIEW, animated: false, percent: 100 });

  const show = useCallback(
    (view: ZoomView, animated: boolean) => {
      // Must come before the state update, since the next gesture may read it before React draws.
      latest.current = view;
      // `offsetWidth` ignores transforms, so the scale is multiplied in: a picture 2000 wide, laid
      // out at 500 and scaled by 2, shows at 50 percent. Until it has loaded, `naturalWidth` is 0
      // and the former percent stays.
      const { offsetWidth = 0, naturalWidth = 0 } = picture.current ?? {};
      setShown((before) => ({
        view,
        animated,
        percent: naturalWidth
          ? Math.round(((view.scale * offsetWidth) / naturalWidth) * 100)
          : before.percent,
      }));
    },
    [picture],
  );

  /** Limits a view by one of the rules for how far a picture may be moved. */
  const limit = useCallback(
    (view: ZoomView, rule: typeof clampPan): ZoomView => {
      // Without both elements there is nothing to measure, and the view passes unlimited.
      if (!stage.current || !picture.current) return view;
      const { offsetWidth: width, offsetHeight: height } = picture.current;
      return rule(view, { width, height }, innerBox(stage.current));
    },
    [stage, picture],
  );

  const stagePoint = useCallback(
    (client: Point): Point => {
      if (!stage.current) return { x: 0, y: 0 };
      const { centre } = innerBox(stage.current);
      // With the middle at 520, a pointer at 620 gives x = 100. Without a stage, the middle itself
      // is returned.
      return { x: client.x - centre.x, y: client.y - centre.y };
    },
    [stage],
  );

  // Zooms about `at`, by default the middle, then limits the shift, as a smaller scale can leave
  // the old one too far out.
  const zoomTo = useCallback(
    (scale: number, { at = { x: 0, y: 0 }, animated = true } = {}) =>
      show(limit(zoomAbout(latest.current, scale, at), clampPan), animated),
    [show, limit],
  );

  const toggle = useCallback(
    (at: Point) => {
      const { offsetWidth = 0, naturalWidth = 0 } = picture.current ?? {};
      // Any zoom goes back to the fitted view; a fitted one zooms in at the given point. The ratio
      // falls to 0 while the picture's own width is unknown.
      if (isZoomed(latest.current)) show(FIT_VIEW, true);
      else zoomTo(doubleClickScale(naturalWidth ? offsetWidth / naturalWidth : 0), { at });
    },
    [picture, show, zoomTo],
  );

  return { ...shown, current: () => latest.current, show, limit, stagePoint, zoomTo, toggle };
}
