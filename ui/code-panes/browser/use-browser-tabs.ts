/*
 * Keeps the Browser pane's tabs as one value: the list, the active id and the highest id given
 * out. Changes pass through `update`, which writes a ref before the React state, so the callbacks
 * read the ref while the pane draws the state. One effect moves pages from the work queue into
 * tabs, and the other turns events of the desktop bridge into new tabs or messages. The map of
 * guests, filled through `register`, ties a tab's id to the guest that loads its addresses.
 */
import type { BrowserGuest } from "@velmora/protocol/desktop-guest";
import { useCallback, useEffect, useRef, useState } from "react";
import { toast } from "sonner";
import { desktopBridge } from "../../client/platform.ts";
import type { WorkQueue } from "../work-queue.ts";
import { type BrowserTab, goingTo, maxBrowserTabs, newBrowserTab } from "./browser-tab.ts";

interface Tabs {
  readonly list: readonly BrowserTab[];
  readonly active: number;
  /**
   * Grows with each opened tab and stays when one closes, so ids are not reused: after tabs 1, 2,
   * 3 lose 3, the next is 4.
   */
  readonly highest: number;
}

const change = (tabs: Tabs, id: number, changes: Partial<BrowserTab>): Tabs => ({
  ...tabs,
  list: tabs.list.map((tab) => (tab.id === id ? { ...tab, ...changes } : tab)),
});

/** The tabs of the Browser pane, and the pages that wait to be shown in it. */
export function useBrowserTabs(pages: WorkQueue<string>, closePane: () => void) {
  const [tabs, setTabs] = useState<Tabs>({ list: [newBrowserTab(1)], active: 1, highest: 1 });
  const guests = useRef(new Map<number, BrowserGuest>());
  // Ahead of what is drawn, so that several openings in one moment see each other.
  const latest = useRef(tabs);
  // The ref must be written here too, as state alone changes only with the next render: two
  // openings in a row would both read 1 as the highest id and both take 2.
  const update = useCallback((next: Tabs) => {
    latest.current = next;
    setTabs(next);
  }, []);

  const changeTab = useCallback(
    (id: number, changes: Partial<BrowserTab>) => update(change(latest.current, id, changes)),
    [update],
  );
  const open = useCallback(
    (address?: string) => {
      const { list, highest } = latest.current;
      if (list.length >= maxBrowserTabs) {
        const text = `The Browser pane holds up to ${maxBrowserTabs} tabs; close one to open another.`;
        toast(text, { id: "browser-tabs" });
        return;
      }
      const id = highest + 1;
      update({ list: [...list, newBrowserTab(id, address)], active: id, highest: id });
    },
    [update],
  );
  /** Leads a tab to an address; a blank one gets its page now. */
  const go = useCallback(
    (id: number, address: string) => {
      const tab = latest.current.list.find((each) => each.id === id);
      // An id that is not in the list gives undefined here, not null, and the change below then
      // matches no tab.
      if (tab?.page === null) return changeTab(id, newBrowserTab(id, address));
      changeTab(id, goingTo(address));
      guests.current.get(id)?.load(address);
    },
    [changeTab],
  );
  const activate = useCallback((id: number) => update({ ...latest.current, active: id }), [update]);

  useEffect(() => {
    const openWaiting = () => {
      for (const [place, address] of pages.take().entries()) {
        const { list, active } = latest.current;
        const shown = list.find(({ page, url }) => page === address || url === address);
        // Only the first waiting page may fill the active tab, and only while that is blank; later
        // ones open their own unless a tab already shows them.
        const blank = place === 0 && list.find(({ id, page }) => id === active && page === null);
        const tab = shown ?? blank;
        if (!tab) {
          open(address);
          continue;
        }
        activate(tab.id);
        go(tab.id, address);
      }
    };
    // Pages queued before this effect ran are taken in a microtask, once the subscription below
    // stands.
    if (pages.peek().length > 0) queueMicrotask(openWaiting);
    return pages.subscribe(openWaiting);
  }, [pages, open, activate, go]);

  useEffect(() => {
    // The bridge reports a webContents id, so events of guests not registered here are ignored.
    const isOurs = (webContentsId: number) =>
      [...guests.current.values()].some((guest) => guest.webContentsId === webContentsId);
    const stops = [
      desktopBridge?.browser.onOpen(({ webContentsId, url }) => {
        if (isOurs(webContentsId)) open(url);
      }),
      desktopBridge?.browser.onDownloadBlocked(({ webContentsId, filename }) => {
        if (isOurs(webContentsId))
          toast.error(`Downloads are off in the Browser pane (${filename}).`);
      }),
    ];
    return () => {
      for (const stop of stops) stop?.();
    };
  }, [open]);

  const close = (id: number) => {
    const { list, active, highest } = latest.current;
    if (list.length === 1) return closePane();
    const place = list.findIndex((tab) => tab.id === id);
    const rest = list.filter((tab) => tab.id !== id);
    // The left neighbour takes over: closing active 2 of 1, 2, 3 leads to 1. Closing the first
    // leads to the one that followed it.
    const next = active === id ? (rest[Math.max(0, place - 1)]?.id ?? active) : active;
    update({ list: rest, active: next, highest });
  };
  const register = useCallback((id: number, guest: BrowserGuest | null) => {
    if (guest) guests.current.set(id, guest);
    else guests.current.delete(id);
  }, []);

  return {
    list: tabs.list,
    // biome-ignore lint/style/noNonNullAssertion: the pane closes with its last tab
    active: (tabs.list.find(({ id }) => id === tabs.active) ?? tabs.list[0])!,
    guests: guests.current,
    open,
    close,
    activate,
    go,
    changeTab,
    register,
  };
}
