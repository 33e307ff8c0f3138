import { useSyncExternalStore } from "react";

type Listener = () => void;
const listeners = new Set<Listener>();
let observer: MutationObserver | null = null;

/** Every attribute of the page's root element, watched once for all who ask. */
function onRootAttributes(listener: Listener): () => void {
  listeners.add(listener);
  if (!observer) {
    observer = new MutationObserver(() => {
      for (const notify of [...listeners]) notify();
    });
    observer.observe(document.documentElement, { attributes: true });
  }
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    observer?.disconnect();
    observer = null;
  };
}

export const rootAttribute = (name: string) => document.documentElement.getAttribute(name);

/** An attribute of the page's root element, where `useAppearance` writes what the person prefers. */
export function useRootAttribute(name: `data-${string}`): string | null {
  return useSyncExternalStore(onRootAttributes, () => rootAttribute(name));
}
