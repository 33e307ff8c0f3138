import type { Message } from "@velmora/protocol/messages";
import type { PreviewTarget } from "@velmora/protocol/preview";
import { useEffect, useRef } from "react";
import { collectPreviewTargets } from "./preview-targets.ts";

/** Tells each page that the agent opens from now on; those of the loaded conversation are old. */
export function useOpenPreviewResults(
  messages: readonly Message[],
  isReady: boolean,
  onOpen: (target: PreviewTarget) => void,
): void {
  const known = useRef<ReadonlyMap<string, PreviewTarget> | null>(null);
  // Pages are there when a tool has answered: what the model writes in between changes nothing.
  const lastGiven = messages.findLast(({ role }) => role !== "assistant");
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    if (!isReady) return;
    const before = known.current;
    const targets = collectPreviewTargets(messages);
    known.current = targets;
    if (!before) return;
    for (const [id, target] of targets) if (!before.has(id)) onOpen(target);
  }, [lastGiven, isReady]);
}
