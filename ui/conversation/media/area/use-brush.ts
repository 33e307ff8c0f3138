/*
 * Turns pointer and key events into strokes on a mask, and returns the handlers together with the
 * ring to draw and a sentence on what the keys did. A stroke is drawn piece by piece while it is
 * under way and handed to add as a whole when it ends, which makes it one step to undo. Pointer
 * and keys each keep their own unfinished stroke but share one position, so the keys go on from
 * where the pointer last was.
 */
import { type KeyboardEvent, type PointerEvent, useRef, useState } from "react";
import {
  BRUSH_SIZES,
  brushDiameter,
  canvasPoint,
  clampBrushSize,
  movePoint,
  type Point,
  positionSentence,
} from "./mask-geometry.ts";
import type { MaskPainting, Stroke } from "./mask-painting.ts";

interface Options {
  painting: MaskPainting | null;
  erase: boolean;
  brushSize: number;
  onBrushSize: (size: number) => void;
  change: (act: (painting: MaskPainting) => void) => void;
}

/** Paints where the pointer is pressed, and where the keys move the brush. */
export function useBrush({ painting, erase, brushSize, onBrushSize, change }: Options) {
  const [position, setPosition] = useState<Point | null>(null);
  const [isShown, setIsShown] = useState(false);
  const [said, setSaid] = useState("");
  // Unfinished strokes are in refs because several events can come before the next render, and
  // each must see the points that the one before it added.
  const pointerStroke = useRef<Stroke | null>(null);
  const keyStroke = useRef<Stroke | null>(null);

  const size = painting?.size ?? { width: 0, height: 0 };
  const diameter = painting ? brushDiameter(brushSize, size) : 0;
  // Until something moves the brush it stands in the middle, at 512, 384 on a mask of 1024 by 768.
  const at = position ?? { x: size.width / 2, y: size.height / 2 };

  // A single point is drawn as a dot, so a press without a move leaves a mark too. Mode and
  // diameter are fixed here for the whole stroke.
  const begin = (point: Point): Stroke => {
    const stroke = { erase, diameter, points: [point] };
    change((mask) => mask.draw(stroke));
    return stroke;
  };
  /** Only the new piece is drawn: a long stroke costs no more than a short one. */
  const extend = (stroke: Stroke, to: Point): Stroke => {
    const from = stroke.points.at(-1) ?? to;
    change((mask) => mask.draw({ ...stroke, points: [from, to] }));
    return { ...stroke, points: [...stroke.points, to] };
  };
  const finish = (ref: typeof pointerStroke) => {
    const stroke = ref.current;
    // Emptied first, so that a blur after Shift was released doesn't add the same stroke twice.
    ref.current = null;
    if (stroke) change((mask) => mask.add(stroke));
  };

  const pointAt = (event: PointerEvent<HTMLElement>) =>
    canvasPoint(
      { x: event.clientX, y: event.clientY },
      event.currentTarget.getBoundingClientRect(),
      size,
    );
  // Serves for a cancelled pointer as well: the pixels are already drawn, so the stroke has to be
  // added or undo wouldn't know of it.
  const lift = (event: PointerEvent) => {
    if (!event.isPrimary) return;
    finish(pointerStroke);
    if (event.pointerType === "touch") setIsShown(false);
  };
  const pointer = {
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      // A mouse paints with its main button only, and a second finger doesn't paint at all.
      const isPress = event.isPrimary && (event.pointerType !== "mouse" || event.button === 0);
      if (!isPress || !painting) return;
      // Captured, the pointer still reports its moves and its release here when it leaves the
      // canvas, so the stroke is sure to be finished.
      event.currentTarget.setPointerCapture(event.pointerId);
      const point = pointAt(event);
      setPosition(point);
      setIsShown(true);
      pointerStroke.current = begin(point);
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      if (!event.isPrimary || !painting) return;
      const point = pointAt(event);
      setPosition(point);
      // A finger covers the ring, which would only trail behind it.
      setIsShown(event.pointerType !== "touch");
      if (pointerStroke.current) pointerStroke.current = extend(pointerStroke.current, point);
    },
    onPointerUp: lift,
    onPointerCancel: lift,
    onPointerLeave: (event: PointerEvent) => {
      if (event.pointerType !== "touch" && !pointerStroke.current) setIsShown(false);
    },
  };

  const move = (to: Point, paints: boolean) => {
    // The first step with Shift starts a stroke at the old position and draws on to the new one.
    // Later steps lengthen it until Shift is released or the focus goes.
    if (paints) keyStroke.current = extend(keyStroke.current ?? begin(at), to);
    setPosition(to);
    setIsShown(true);
    setSaid(positionSentence(to, size));
  };
  const stamp = () => {
    const stroke = begin(at);
    change((mask) => mask.add(stroke));
    setIsShown(true);
    setSaid(`${erase ? "Erased" : "Painted"}. ${positionSentence(at, size)}`);
  };
  // Returns the action instead of running it, so that the browser's default is prevented only for
  // keys that do something here.
  const command = ({ key, shiftKey }: KeyboardEvent): (() => void) | undefined => {
    const next = movePoint(key, at, diameter, size);
    if (next) return () => move(next, shiftKey);
    if (key === " " || key === "Enter") return stamp;
    if (key === "[") return () => onBrushSize(clampBrushSize(brushSize - BRUSH_SIZES.step));
    if (key === "]") return () => onBrushSize(clampBrushSize(brushSize + BRUSH_SIZES.step));
    return undefined;
  };
  const keys = {
    onKeyDown: (event: KeyboardEvent) => {
      // Keys pressed in an element inside the box bubble up to here and are left alone.
      if (!painting || event.target !== event.currentTarget) return;
      const hasCommandKey = event.ctrlKey || event.metaKey;
      const undoes = hasCommandKey && !event.altKey && event.key.toLowerCase() === "z";
      const run = undoes
        ? () => change((mask) => mask.undo())
        : hasCommandKey || event.altKey
          ? undefined
          : command(event);
      if (!run) return;
      event.preventDefault();
      run();
    },
    onKeyUp: (event: KeyboardEvent) => {
      if (event.key === "Shift") finish(keyStroke);
    },
    onBlur: () => {
      finish(keyStroke);
      setIsShown(false);
    },
  };

  return { pointer, keys, said, ring: isShown && painting ? { at, diameter } : null };
}
