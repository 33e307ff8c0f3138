/*
 * Measures an element once when it is attached and again whenever a ResizeObserver reports a
 * change.
 */
import { useCallback, useState } from "react";

/** An element's inner width and height, kept current. Give the element the `ref`. */
export function useElementSize<Element extends HTMLElement = HTMLDivElement>() {
  const [size, setSize] = useState({ width: 0, height: 0 });
  // The empty dependencies keep this function the same, or React would detach and observe again on
  // each render.
  const ref = useCallback((element: Element | null) => {
    if (!element) return;
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = element;
      // Returning the old object spares a render.
      setSize((old) => (old.width === width && old.height === height ? old : { width, height }));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return { ref, ...size };
}
