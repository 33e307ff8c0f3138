/*
 * Turns pointer events on a stage into pans, pinches and double taps, and hands every resulting
 * view to the zoom it was given. A press records its pointer and starts a pan, or a pinch as soon
 * as two pointers are down. Moves are measured from the view saved when the gesture began, not
 * from the previous move, so clamping along the way adds up no error. The last release brings the
 * picture back within its strict limits, or counts as a tap if nothing moved. All state sits in
 * refs, so a gesture causes no render by itself.
 */
import { type MouseEvent, type PointerEvent, useRef } from "react";
import type { PictureZoom } from "./use-picture-zoom.ts";
import {
  clampPan,
  isZoomed,
  type Point,
  softClampPan,
  type ZoomView,
  zoomAbout,
} from "./zoom-view.ts";

const DRAG_THRESHOLD = 3;
const DOUBLE_TAP_MS = 300;
const DOUBLE_TAP_DISTANCE = 24;

interface Pan {
  pointerId: number;
  start: Point;
  view: ZoomView;
  moving: boolean;
}

interface Pinch {
  distance: number;
  middle: Point;
  view: ZoomView;
}

const pointOf = (event: { clientX: number; clientY: number }): Point => ({
  x: event.clientX,
  y: event.clientY,
});
const distance = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y);
const middle = (one: Point, other: Point) => ({
  x: (one.x + other.x) / 2,
  y: (one.y + other.y) / 2,
});

/** Dragging, pinching and double taps on a picture's stage. */
export function useZoomGestures(zoom: PictureZoom) {
  // Holds the last known position of each pressed pointer, in the order they went down; the first
  // two make the pinch.
  const pointers = useRef(new Map<number, Point>());
  const pan = useRef<Pan | null>(null);
  const pinch = useRef<Pinch | null>(null);
  const moved = useRef(false);
  const lastTap = useRef<{ at: number; point: Point } | null>(null);
  // Starts at minus infinity so that no double click is dropped before the first double tap.
  const doubleTapAt = useRef(Number.NEGATIVE_INFINITY);

  const startPan = (pointerId: number, start: Point) => {
    pan.current = { pointerId, start, view: zoom.current(), moving: false };
  };
  const fingers = () => [...pointers.current.values()];

  const movePinch = (start: Pinch, one: Point, other: Point) => {
    const now = zoom.stagePoint(middle(one, other));
    // Fingers 100 px apart at the start and 150 px apart now turn a scale of 2 into 3.
    const scale = (start.view.scale * distance(one, other)) / start.distance;
    const zoomed = zoomAbout(start.view, scale, start.middle);
    // Adds the way the fingers' middle has gone, so two fingers can drag the picture while they
    // zoom it.
    const shifted = {
      ...zoomed,
      x: zoomed.x + now.x - start.middle.x,
      y: zoomed.y + now.y - start.middle.y,
    };
    zoom.show(zoom.limit(shifted, softClampPan), false);
  };

  const movePan = (event: PointerEvent<HTMLElement>, start: Pan, point: Point) => {
    if (!isZoomed(start.view) || event.pointerId !== start.pointerId) return;
    if (!start.moving) {
      // Below 3 px the press still counts as a click or tap. Capturing the pointer earlier could
      // take the click away from the element under it.
      if (distance(point, start.start) < DRAG_THRESHOLD) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      start.moving = true;
      moved.current = true;
    }
    const { view } = start;
    const shifted = {
      ...view,
      x: view.x + point.x - start.start.x,
      y: view.y + point.y - start.start.y,
    };
    zoom.show(zoom.limit(shifted, softClampPan), false);
  };

  const tap = (at: number, point: Point) => {
    const before = lastTap.current;
    const isDouble =
      before &&
      at - before.at < DOUBLE_TAP_MS &&
      distance(point, before.point) < DOUBLE_TAP_DISTANCE;
    // A finished double tap is forgotten, so a third quick tap begins a new pair instead of
    // toggling again.
    lastTap.current = isDouble ? null : { at, point };
    if (!isDouble) return;
    doubleTapAt.current = at;
    zoom.toggle(zoom.stagePoint(point));
  };

  const end = (event: PointerEvent<HTMLElement>) => {
    // Ignores pointers that were never recorded, such as a press of the right mouse button.
    if (!pointers.current.delete(event.pointerId)) return;
    const [left] = pointers.current;
    pinch.current = null;
    // The finger that stays after a pinch goes on as a pan from its own last position and the
    // current view, so the picture doesn't jump.
    if (left) {
      startPan(...left);
      return;
    }
    pan.current = null;
    // A pinch sets this flag too, so lifting its last finger is no tap. A cancelled pointer isn't
    // one either.
    if (moved.current) zoom.show(zoom.limit(zoom.current(), clampPan), true);
    else if (event.pointerType === "touch" && event.type === "pointerup")
      tap(event.timeStamp, pointOf(event));
  };

  return {
    /** Whether the press that just ended moved the picture, and so was no click. */
    hasMoved: () => moved.current,
    handlers: {
      onPointerDown(event: PointerEvent<HTMLElement>) {
        if (event.pointerType === "mouse" && event.button !== 0) return;
        // Reset only by the first pointer of a gesture, so the answer of hasMoved outlasts the
        // release, when the click arrives.
        if (pointers.current.size === 0) moved.current = false;
        pointers.current.set(event.pointerId, pointOf(event));
        const [one, other] = fingers();
        if (one && other) {
          pan.current = null;
          moved.current = true;
          pinch.current = {
            distance: Math.max(1, distance(one, other)),
            middle: zoom.stagePoint(middle(one, other)),
            view: zoom.current(),
          };
        } else startPan(event.pointerId, pointOf(event));
      },
      onPointerMove(event: PointerEvent<HTMLElement>) {
        if (!pointers.current.has(event.pointerId)) return;
        pointers.current.set(event.pointerId, pointOf(event));
        const [one, other] = fingers();
        if (pinch.current && one && other) movePinch(pinch.current, one, other);
        else if (pan.current) movePan(event, pan.current, pointOf(event));
      },
      onPointerUp: end,
      onPointerCancel: end,
      onDoubleClick(event: MouseEvent<HTMLElement>) {
        // A double tap has done it already, and browsers tell of it as a double click too.
        if (event.timeStamp - doubleTapAt.current < 2 * DOUBLE_TAP_MS) return;
        if (event.target instanceof HTMLImageElement) zoom.toggle(zoom.stagePoint(pointOf(event)));
      },
    },
  };
}
