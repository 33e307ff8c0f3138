import type { BrowserGuest, GuestState } from "@velmora/protocol/desktop-guest";
import { useEffect, useRef } from "react";
import { desktopBridge } from "../../client/platform.ts";
import type { BrowserTab } from "./browser-tab.ts";
import { showGuest } from "./guest-canvas.ts";

export interface BrowserWebviewProps {
  id: number;
  /** Where the page begins; later changes are the page's own. */
  address: string;
  title: string;
  onGuest: (id: number, guest: BrowserGuest | null) => void;
  onChange: (id: number, changes: Partial<BrowserTab>) => void;
}

/** A web page, which lives as long as its tab. */
export function BrowserWebview({ id, address, title, onGuest, onChange }: BrowserWebviewProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: made once, with its first address
  useEffect(() => {
    let isGone = false;
    let end = () => {};
    const create = async () => {
      const guest = await desktopBridge?.browser.createGuest(address);
      if (!guest) return;
      if (isGone || !canvas.current) return guest.close();
      const hide = showGuest(guest, canvas.current);
      const stop = guest.onState(tellChanges((changes) => onChange(id, changes)));
      onGuest(id, guest);
      end = () => {
        onGuest(id, null);
        stop();
        hide();
        guest.close();
      };
    };
    create().catch((error: Error) => {
      if (!isGone) onChange(id, { loading: false, error: failure(error.message) });
    });
    return () => {
      isGone = true;
      end();
    };
  }, []);

  return (
    <canvas
      ref={canvas}
      // The page hears every key but F6, which leads out of it.
      tabIndex={0}
      aria-label={title}
      onKeyDownCapture={(event) => {
        if (event.key !== "F6") return;
        event.stopPropagation();
        event.preventDefault();
        event.currentTarget.closest("section")?.querySelector("input")?.focus();
      }}
      className="size-full bg-white outline-none"
    />
  );
}

const failure = (reason: string) => `This page didn’t load (${reason}).`;

/** Tells only what is new, so that a moved pointer doesn't undo what is being typed. */
function tellChanges(tell: (changes: Partial<BrowserTab>) => void): (state: GuestState) => void {
  let before: Partial<GuestState> = { error: null };
  return (state) => {
    const { url, title, icon, loading, canGoBack, error } = state;
    const changes = {
      ...(url !== before.url && { url, location: url }),
      ...(title !== before.title && { title }),
      ...(loading !== before.loading && { loading }),
      ...(canGoBack !== before.canGoBack && { canGoBack }),
      ...(error !== before.error && { error: error && failure(error) }),
    };
    if (icon && icon !== before.icon) {
      void desktopBridge?.browser.favicon(icon).then((favicon) => favicon && tell({ favicon }));
    }
    before = state;
    if (Object.keys(changes).length > 0) tell(changes);
  };
}
