import { useLocation } from "@tanstack/react-router";
import { cellsAt } from "./split-view.ts";

/** Whether this window shows the session, alone or beside others. */
export function useIsShown(sessionId: string): boolean {
  return useLocation({
    select: ({ pathname, search }) =>
      pathname.endsWith(`/${sessionId}`) || cellsAt({ pathname, search }).includes(sessionId),
  });
}
