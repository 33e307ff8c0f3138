import { APP } from "@velmora/protocol/app";
import { useCallback } from "react";
import { usePrefs, useSetPref } from "../../client/prefs-queries.ts";

/** Remembers that the person knows this version, and which one they knew before. */
export function useMarkWhatsNewSeen(): () => void {
  const before = usePrefs().prefs?.whatsNew.seen ?? null;
  const { mutateAsync } = useSetPref();
  return useCallback(() => {
    mutateAsync({ path: ["whatsNew", "seen"], value: APP.version })
      .then(() => mutateAsync({ path: ["whatsNew", "from"], value: before }))
      // The news shows once more at the next start, which harms nobody.
      .catch(() => {});
  }, [before, mutateAsync]);
}
