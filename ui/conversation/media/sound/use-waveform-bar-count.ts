import { useCallback, useState } from "react";

const WAVEFORM_BAR_PX = 4;
const FIRST_COUNT = 64;

export const waveformBarCount = (width: number) =>
  Math.min(240, Math.max(24, Math.floor(width / WAVEFORM_BAR_PX)));

/** How many bars fit into the element that gets the ref. */
export function useWaveformBarCount() {
  const [count, setCount] = useState(FIRST_COUNT);
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    const observer = new ResizeObserver(() => {
      // While it is hidden it has no width, and will have the same as before.
      if (element.clientWidth > 0) setCount(waveformBarCount(element.clientWidth));
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return { ref, count };
}
