/*
 * Keeps the pane's list of shells and feeds them from two queues. A waiting folder becomes a new
 * shell, while a waiting command goes to the active shell once that has handed in its handle.
 * Until then commands stay in their queue, so none is lost while a panel loads.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import type { WorkQueue } from "../work-queue.ts";
import type { TerminalHandle } from "./terminal-panel.tsx";

export interface PaneTerminal {
  /** Never used again in the same pane. */
  readonly id: number;
  readonly dir?: string | undefined;
}

interface Terminals {
  readonly list: readonly PaneTerminal[];
  readonly active: number;
  /**
   * The largest id given out so far. It doesn't drop on close, so after closing 3 the next shell
   * is 4.
   */
  readonly highest: number;
}

/** The shells of the Terminal pane, and the work that waits for them. */
export function useTerminals(
  commands: WorkQueue<string>,
  folders: WorkQueue<string>,
  available: boolean,
  closePane: () => void,
) {
  const [terminals, setTerminals] = useState<Terminals>(() => {
    // Only peeks, as a state initializer may run more than once. Two waiting folders give shells 1
    // and 2, with 2 active; none gives one shell in the root.
    const dirs = folders.peek();
    const list = dirs.length ? dirs.map((dir, index) => ({ id: index + 1, dir })) : [{ id: 1 }];
    return { list, active: list.length, highest: list.length };
  });
  // The folders that were waiting when the pane opened have their shells already.
  const alreadyOpen = useRef(folders.peek().length);
  const handles = useRef(new Map<number, TerminalHandle>());
  const active = useRef(terminals.active);
  // Updated on each render so that the stable runWaiting callback sees the current shell.
  active.current = terminals.active;

  const open = useCallback((dir?: string) => {
    setTerminals(({ list, highest }) => {
      const id = highest + 1;
      return { list: [...list, { id, dir }], active: id, highest: id };
    });
  }, []);
  const runWaiting = useCallback(() => {
    const handle = handles.current.get(active.current);
    // The queue is emptied only when there is a handle to run its commands.
    if (handle) for (const command of commands.take()) handle.run(command);
  }, [commands]);

  useEffect(() => {
    if (!available) return;
    runWaiting();
    return commands.subscribe(runWaiting);
  }, [available, commands, runWaiting]);
  useEffect(() => {
    const openWaiting = () => {
      // Skips the folders that the initial state already turned into shells. The count is then
      // zeroed, so later folders all open.
      const dirs = folders.take().slice(alreadyOpen.current);
      alreadyOpen.current = 0;
      for (const dir of dirs) open(dir);
    };
    if (folders.peek().length > 0) queueMicrotask(openWaiting);
    return folders.subscribe(openWaiting);
  }, [folders, open]);

  const activate = (id: number) => {
    setTerminals((state) => ({ ...state, active: id }));
    handles.current.get(id)?.focus();
  };
  const close = (id: number) => {
    if (terminals.list.length === 1) return closePane();
    setTerminals((state) => {
      const place = state.list.findIndex((terminal) => terminal.id === id);
      const list = state.list.filter((terminal) => terminal.id !== id);
      // The left neighbour takes over: closing active 2 of 1, 2, 3 has place 1 and picks list[0],
      // which is 1. Closing the first picks the new first.
      const next = list[Math.max(0, place - 1)]?.id ?? state.active;
      return { ...state, list, active: state.active === id ? next : state.active };
    });
  };
  const setHandle = (id: number, handle: TerminalHandle | null) => {
    if (handle) handles.current.set(id, handle);
    else handles.current.delete(id);
    // A shell that has just become ready picks up commands that came before it.
    runWaiting();
  };
  const clear = () => handles.current.get(terminals.active)?.clear();
  return { ...terminals, open, activate, close, setHandle, clear };
}
