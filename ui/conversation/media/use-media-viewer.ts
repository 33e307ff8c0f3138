import { use, useRef, useState } from "react";
import { ComposerControlContext } from "./composer-control.ts";

/** What a card shows large, and where the focus goes afterwards. */
export function useMediaViewer() {
  const composer = use(ComposerControlContext);
  const [index, show] = useState<number | null>(null);
  const [hasDetails, setHasDetails] = useState(false);
  // Most of what a transcript holds is never opened.
  const [wasOpened, setWasOpened] = useState(false);
  const wasAttached = useRef(false);
  return {
    ...{ index, show, hasDetails, setHasDetails, wasOpened },
    open: (next: number, withDetails: boolean) => {
      setWasOpened(true);
      setHasDetails(withDetails);
      show(next);
    },
    events: {
      onAway: () => show(null),
      onAttached: () => {
        wasAttached.current = true;
        show(null);
      },
    },
    finalFocus: () => {
      if (!wasAttached.current) return true;
      wasAttached.current = false;
      composer?.focus();
      return false;
    },
  };
}
