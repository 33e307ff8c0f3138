/** How a picture lies in its stage: its zoom, and its offset from the middle in CSS pixels. */
export interface ZoomView {
  readonly scale: number;
  readonly x: number;
  readonly y: number;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

export const FIT_VIEW: ZoomView = { scale: 1, x: 0, y: 0 };
const MAX_SCALE = 8;

export const isZoomed = ({ scale }: ZoomView) => scale > 1;

const within = (value: number, limit: number) => Math.min(limit, Math.max(-limit, value));

/** Zooms so that what lies under the point stays there. */
export function zoomAbout(view: ZoomView, wanted: number, point: Point): ZoomView {
  const scale = Math.min(MAX_SCALE, Math.max(1, wanted));
  const ratio = scale / view.scale;
  return {
    scale,
    x: point.x - (point.x - view.x) * ratio,
    y: point.y - (point.y - view.y) * ratio,
  };
}

/** A pinch on a touchpad comes as small steps of the wheel with Ctrl held. */
export const wheelZoom = (scale: number, delta: number, ctrl: boolean) =>
  scale * Math.exp(-delta * (ctrl ? 0.01 : 0.002));

/**
 * A picture that is shown much smaller than it is goes to its own size, others to twice the fitted one.
 * `fitted` is the share of its own width at which it is shown.
 */
export function doubleClickScale(fitted: number): number {
  const ownSize = fitted > 0 ? 1 / fitted : 0;
  return ownSize >= 1.25 ? Math.min(MAX_SCALE, ownSize) : 2;
}

/** How far an edge of the picture may be moved before the stage would show beyond it. */
const overhang = (scale: number, picture: number, stage: number) =>
  Math.max(0, (picture * scale - stage) / 2);

/** Keeps the stage covered, and a picture that fits into it in the middle. */
export const clampPan = (view: ZoomView, picture: Size, stage: Size): ZoomView => ({
  scale: view.scale,
  x: within(view.x, overhang(view.scale, picture.width, stage.width)),
  y: within(view.y, overhang(view.scale, picture.height, stage.height)),
});

/** While it is held, a picture may be pulled a little further; letting go brings it back. */
export const softClampPan = (view: ZoomView, picture: Size, stage: Size): ZoomView => ({
  scale: view.scale,
  x: within(view.x, overhang(view.scale, picture.width, stage.width) + stage.width / 4),
  y: within(view.y, overhang(view.scale, picture.height, stage.height) + stage.height / 4),
});
