/** The settings lie over the page and live in its address, so they can be linked to. */
import { useNavigate } from "@tanstack/react-router";
import { useCallback } from "react";
import { isNarrow } from "./narrow-window.ts";

interface SettingsAddress {
  readonly settings: string | undefined;
  readonly row: string | undefined;
  readonly memory: string | undefined;
}

function useGoTo(): (address: SettingsAddress) => void {
  const navigate = useNavigate();
  return useCallback(
    (address) =>
      void navigate({
        to: ".",
        search: ((before: object) => ({ ...before, ...address })) as never,
      }),
    [navigate],
  );
}

/** Opens a section, by default the first one; a narrow window begins with the list of sections. */
export function useOpenSettings(): (section?: string, row?: string) => void {
  const goTo = useGoTo();
  return useCallback(
    (section = isNarrow() ? "" : "general", row) =>
      goTo({ settings: section, row, memory: undefined }),
    [goTo],
  );
}

export function useCloseSettings(): () => void {
  const goTo = useGoTo();
  return useCallback(
    () => goTo({ settings: undefined, row: undefined, memory: undefined }),
    [goTo],
  );
}

export function useOpenMemoryEntry(): (entryId: string) => void {
  const goTo = useGoTo();
  return useCallback((memory) => goTo({ settings: "memory", row: undefined, memory }), [goTo]);
}
