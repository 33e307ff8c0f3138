import { useLayoutEffect, useState } from "react";
import { usePrefs } from "../../client/prefs-queries.ts";
import type { TranscriptView } from "../../conversation/transcript-view.ts";
import { useScrollAnchor } from "../../conversation/use-scroll-anchor.ts";
import type { SessionPage } from "../frame/use-session-page.ts";

/** How much the transcript shows: as the person likes it, until they choose otherwise on this page. */
export function useTranscriptView({ ref, atBottom }: SessionPage["scroll"]) {
  const { prefs } = usePrefs();
  const [chosen, setChosen] = useState<TranscriptView | null>(null);
  const view = chosen ?? prefs?.code.transcriptView ?? "normal";
  const { capture, restore } = useScrollAnchor(ref, atBottom);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the new shape is drawn now
  useLayoutEffect(restore, [view]);
  const choose = (next: TranscriptView) => {
    capture();
    setChosen(next);
  };
  return [view, choose] as const;
}
