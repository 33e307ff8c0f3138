import { useEffect, useEffectEvent, useRef } from "react";
import { Button } from "../../../kit/button.tsx";

interface LoadMoreProps {
  loading: boolean;
  load: () => unknown;
}

/** Ends a list that has more to show, and loads it when the person comes near. */
export function LoadMore({ loading, load }: LoadMoreProps) {
  const marker = useRef<HTMLDivElement>(null);
  const reached = useEffectEvent(() => {
    if (!loading) load();
  });

  useEffect(() => {
    if (!marker.current || typeof IntersectionObserver === "undefined") return;
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && reached(),
      // A margin only counts at the edge of what scrolls.
      { root: marker.current.closest("[data-settings-pane]"), rootMargin: "240px" },
    );
    observer.observe(marker.current);
    return () => observer.disconnect();
  }, []);

  return (
    <div ref={marker} className="mt-3 flex justify-center">
      <Button size="sm" loading={loading} onClick={load}>
        Load more
      </Button>
    </div>
  );
}
