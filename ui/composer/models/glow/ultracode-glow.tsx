/*
 * Borrows the slot's field while its host element is mounted and passes `lit` on to it. The slot
 * owns the field, so unmounting detaches it without disposing of it, and a later mount can take it
 * again.
 */
import { useCallback, useEffect, useState } from "react";
import { useReducedMotion } from "../../../client/use-reduced-motion.ts";
import { classNames } from "../../../kit/class-names.ts";
import type { GlowFieldSlot } from "./glow-field-slot.ts";
import type { UltracodeField } from "./ultracode-field.ts";

/** Lights up the slider's track. Where that can't be drawn, the track stays as it is. */
export function UltracodeGlow({ lit, slot }: { lit: boolean; slot: GlowFieldSlot }) {
  const hasReducedMotion = useReducedMotion();
  const [hasFailed, setHasFailed] = useState(false);
  const [field, setField] = useState<UltracodeField | null>(null);
  // Needs a stable identity: a new ref function on each render would make React detach and attach
  // the field every time.
  const host = useCallback(
    (element: HTMLSpanElement) => {
      const taken = slot.take();
      if (!taken) return setHasFailed(true);
      taken.attach(element, () => setHasFailed(true));
      setField(taken);
      // React runs this when the host goes away, which includes the switch to null below after a
      // failure.
      return () => {
        taken.detach();
        setField(null);
      };
    },
    [slot],
  );
  useEffect(() => field?.setLit(lit), [field, lit]);

  if (hasReducedMotion || hasFailed) return null;
  const isShown = lit && field !== null;
  return (
    <>
      <span
        className={classNames(
          "absolute inset-0 bg-surface-popover transition-opacity",
          isShown ? "duration-700 ease-out" : "opacity-0 duration-850 ease-linear",
        )}
      >
        <span className="absolute inset-0 bg-progress-track" />
      </span>
      <span ref={host} className="absolute inset-0" />
    </>
  );
}
