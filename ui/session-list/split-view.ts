import { useLocation, useRouter } from "@tanstack/react-router";
import { useMemo } from "react";
import { useUiStore } from "../client/ui-store.ts";
import {
  addCellNextTo,
  closeCell,
  NEW_CELL,
  parseSplitCells,
  pickActiveCell,
  replaceActiveCell,
  type SplitLayout,
  splitRouteOf,
} from "./split-cells.ts";

interface Place {
  readonly pathname: string;
  readonly search: { readonly split?: string };
}

/** The cells that an address shows; none where it shows no session in a folder. */
export function cellsAt({ pathname, search }: Place): string[] {
  const [, sessionId] = /^\/code\/([^/]+)$/.exec(pathname) ?? [];
  return sessionId ? parseSplitCells(decodeURIComponent(sessionId), search.split) : [];
}

/** The sessions that this window shows side by side, and what can be done with them. */
export function SplitView() {
  const shown = useLocation({ select: (location) => cellsAt(location as Place).join(",") });
  const remembered = useUiStore((state) => state.activeCell);
  const actions = useSplitActions();
  return useMemo(() => {
    const cells = shown ? shown.split(",") : [];
    const active = cells.length > 0 ? pickActiveCell(cells, remembered) : null;
    return { cells, active, isSplit: cells.length > 1, ...actions };
  }, [shown, remembered, actions]);
}

/** They look at the address when they are called, so that a list's rows needn't follow it. */
export function useSplitActions() {
  const router = useRouter();
  return useMemo(() => {
    const now = () => {
      const cells = cellsAt(router.state.location as Place);
      const { activeCell } = useUiStore.getState();
      return { cells, active: pickActiveCell(cells, activeCell) };
    };
    const show = ({ cells, active }: SplitLayout) => {
      useUiStore.getState().setActiveCell(active);
      const { sessionId, split } = splitRouteOf(cells);
      const search = split ? { split } : {};
      void router.navigate({
        to: "/code/$sessionId",
        params: { sessionId } as never,
        search: search as never,
      });
    };
    /** Takes the active cell of a split view; false where there is none. */
    const open = (id: string): boolean => {
      const { cells, active } = now();
      if (cells.length < 2) return false;
      show(replaceActiveCell(cells, active, id));
      return true;
    };
    return {
      show,
      open,
      openNew: () => open(NEW_CELL),
      /** False where no session in a folder is shown. */
      addNextTo: (id: string): boolean => {
        const { cells, active } = now();
        if (cells.length === 0) return false;
        show(addCellNextTo(cells, active, id));
        return true;
      },
      close: (id: string) => {
        const { cells, active } = now();
        if (cells.length > 0) show(closeCell(cells, active, id));
      },
      activate: (id: string) => useUiStore.getState().setActiveCell(id),
    };
  }, [router]);
}
