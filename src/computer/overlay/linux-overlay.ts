import { setTimeout as sleep } from "node:timers/promises";
import { messageOf } from "@velmora/core/message-of";
import type { OverlayControl } from "./overlay-control.ts";
import type { OverlayWindows } from "./overlay-windows.ts";

/** So long the person can read that the agent has stopped. */
const STOPPED_MS = 1500;
/** A compositing window manager shows a new shape a little later. */
const SETTLE_MS = 60;

/** An accent frame around every display, and on the first one a note how to stop the agent. */
export function linuxOverlay(): OverlayControl {
  let shown: Promise<OverlayWindows | null> | null = null;
  let closing: NodeJS.Timeout | null = null;
  const close = () => {
    if (closing) clearTimeout(closing);
    closing = null;
    void shown?.then((windows) => windows?.close());
    shown = null;
  };
  const tell = (act: (windows: OverlayWindows) => void) =>
    void shown?.then((windows) => windows && act(windows));
  return {
    show() {
      if (closing) close();
      shown ??= open().catch((error: unknown) => {
        console.warn("The overlay couldn’t open:", messageOf(error));
        return null;
      });
    },
    hide() {
      if (!closing) close();
    },
    paused: (on) => tell((windows) => windows.paused(on)),
    esc(phase) {
      tell((windows) => windows.esc(phase));
      if (phase === "stopped" && shown) closing ??= setTimeout(close, STOPPED_MS);
    },
    async capturing(on) {
      const windows = await shown;
      await windows?.visible(!on);
      if (windows && on) await sleep(SETTLE_MS);
    },
  };
}

/** What draws is loaded only now: the app's start doesn't wait for it. */
async function open(): Promise<OverlayWindows> {
  return await (await import("./overlay-windows.ts")).OverlayWindows.open();
}
