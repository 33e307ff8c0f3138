import { useEffect, useEffectEvent } from "react";
import { useNearView } from "../client/use-near-view.ts";
import { Button } from "./button.tsx";

interface AutoLoadMoreProps {
  label: string;
  /** How near its end the list loads more by itself, in pixels. */
  margin: number;
  loading: boolean;
  load: () => unknown;
}

/**
 * Ends a list that has more to show, and loads it when the person comes near. Give it another `key` after
 * each page, which may end in view again.
 */
export function AutoLoadMore({ label, margin, loading, load }: AutoLoadMoreProps) {
  const { ref, isNear } = useNearView(margin);
  const reached = useEffectEvent(() => {
    if (!loading) load();
  });
  useEffect(() => {
    if (isNear) reached();
  }, [isNear]);
  return (
    <div ref={ref} className="mt-3 flex justify-center">
      <Button size="sm" loading={loading} onClick={load}>
        {label}
      </Button>
    </div>
  );
}
