/*
 * Ties the address to the three tabs: the current tab is worked out from the router's location,
 * never stored here, and the route tables turn a tab back into a path.
 */
import { useLocation, useNavigate } from "@tanstack/react-router";
import type { Mode } from "@velmora/protocol/settings";
import { useCallback } from "react";

export const tabHomeRoutes = { chat: "/", work: "/work", code: "/code" } as const;

export const tabSessionRoutes = {
  chat: "/chat/$sessionId",
  work: "/work/$sessionId",
  code: "/code/$sessionId",
} as const;

export function tabOfLocation(path: string, search: Readonly<Record<string, unknown>> = {}): Mode {
  // The customize page counts as code only with this search value; without it, it falls through to
  // chat.
  if (path === "/customize" && search.mode === "code") return "code";
  // The slash in the prefix matters: "/workshop" is not taken for work and ends up as chat.
  if (path === "/work" || path.startsWith("/work/")) return "work";
  return path === "/code" || path.startsWith("/code/") ? "code" : "chat";
}

export function useCurrentTab(): Mode {
  return useLocation({ select: ({ pathname, search }) => tabOfLocation(pathname, search) });
}

export function useGoToTabHome(): () => void {
  const navigate = useNavigate();
  const tab = useCurrentTab();
  return useCallback(() => void navigate({ to: tabHomeRoutes[tab] }), [navigate, tab]);
}

export function useNewTemporaryChat(): () => void {
  const navigate = useNavigate();
  return useCallback(
    () => void navigate({ to: "/", search: { temporary: true } as never }),
    [navigate],
  );
}
