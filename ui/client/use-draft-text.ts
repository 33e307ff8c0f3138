import { useCallback, useLayoutEffect, useState, useSyncExternalStore } from "react";
import { drafts } from "./draft-store.ts";
import { useStoredDraftKey } from "./use-draft-account.ts";

interface WaitingText {
  readonly draftKey: string | null;
  readonly text: string;
}

/**
 * A message box's text, which outlives the box, the page and the app. Without a key (a temporary chat)
 * nothing of it is stored.
 */
export function useDraftText(draftKey: string | null): [string, (text: string) => void] {
  const storedKey = useStoredDraftKey(draftKey);
  const stored = useSyncExternalStore(drafts.subscribeDrafts, () =>
    storedKey ? drafts.draftText(storedKey) : "",
  );
  const [waiting, setWaiting] = useState<WaitingText>({ draftKey, text: "" });
  const own = waiting.draftKey === draftKey ? waiting.text : "";

  // People type before the app knows who they are; a draft from earlier stays above what they typed.
  useLayoutEffect(() => {
    if (!storedKey || !own) return;
    const older = drafts.draftText(storedKey);
    drafts.setDraftText(storedKey, older ? `${older}\n${own}` : own);
    setWaiting({ draftKey, text: "" });
  }, [storedKey, own, draftKey]);

  const setText = useCallback(
    (text: string) => {
      if (storedKey) drafts.setDraftText(storedKey, text);
      else setWaiting({ draftKey, text });
    },
    [storedKey, draftKey],
  );
  return [storedKey ? stored : own, setText];
}
