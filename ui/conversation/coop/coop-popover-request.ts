import { useEffect, useEffectEvent } from "react";

const pending = new Set<string>();
const listeners = new Set<() => void>();

/** Opens a session's co-op popover, also when the page with its button is still loading. */
export function requestCoopPopover(sessionId: string): void {
  pending.add(sessionId);
  for (const listener of [...listeners]) listener();
}

export function useCoopPopoverRequest(sessionId: string, open: (isOpen: boolean) => void): void {
  const openIfAsked = useEffectEvent(() => {
    if (pending.delete(sessionId)) open(true);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another session may have been asked for already
  useEffect(() => {
    const listener = () => openIfAsked();
    listeners.add(listener);
    listener();
    return () => {
      listeners.delete(listener);
    };
  }, [sessionId]);
}
