/*
 * Registers a handler for each message a page can send about its window and passes the work on to
 * the windows, the process host, the menu or the system. A registration pairs a channel name with
 * a schema for the payload. Handlers under listen act without a result, while those under answer
 * return a value.
 */
import { ShortcutPrefs } from "@velmora/protocol/shortcuts";
import { z } from "zod";
import type { SystemApps } from "../../runtime/system-apps.ts";
import type { PageChannels } from "../../runtime/window/page-channels.ts";
import type { ProcessHost } from "../host/process-host.ts";
import type { AppMenu } from "../menu/app-menu.ts";
import type { AppWindows } from "../windows/app-windows.ts";

export interface WindowNeeds {
  readonly windows: AppWindows;
  readonly host: Pick<ProcessHost, "connect">;
  readonly menu: AppMenu;
  readonly apps: Pick<SystemApps, "openExternal">;
  /** Does what an item of the menu says that isn't for the page. */
  readonly act: (action: string, window: Parameters<AppWindows["focused"]>[0]) => void;
}

const Nothing = z.undefined();
/**
 * One to 64 letters, digits, underscores or hyphens, anchored at both ends, so slashes and dots
 * don't match.
 */
const SessionId = z.string().regex(/^[\w-]{1,64}$/);
/**
 * "#/code/ab-1?solo=1" matches; another section, a further path segment or any other query
 * doesn't.
 */
const Route = z.string().regex(/^#\/(?:code|work|chat)\/[\w-]{1,64}(?:\?solo=1)?$/);
/**
 * Checks the start only: a lowercase http or https scheme. Other schemes, such as file or mailto,
 * don't match.
 */
export const ExternalUrl = z.string().regex(/^https?:\/\//);

const BACKGROUNDS = { light: "#FCFCFB", dark: "#151515" };

/** The windows themselves: their backend, their place on the screen, their menu. */
export function windowChannels(channels: PageChannels, needs: WindowNeeds): void {
  const { windows, host, menu, apps, act } = needs;
  channels.listen("connect-backend", Nothing, (_, window) => host.connect(window));
  channels.listen("window:focused", Nothing, (_, window) => windows.focused(window));
  // Focusing is a courtesy: a rejection is dropped here, as nobody awaits it.
  channels.listen("window:focus", Nothing, (_, window) => void window.focus().catch(() => {}));
  channels.answer("window:open", Route, async (hash) => {
    // True goes back once the window has opened; if opening rejects, so does this handler.
    await windows.open(hash);
    return true;
  });
  channels.answer("window:live", SessionId, async (sessionId) => {
    await windows.openLive(sessionId);
    return true;
  });
  channels.listen("theme", z.enum(["light", "dark"]), (theme, window) => {
    window.setBackground(BACKGROUNDS[theme]).catch(() => {});
  });
  channels.answer("menu:items", Nothing, () => menu.menus);
  channels.listen("menu:pick", z.string(), (action, window) => act(action, window));
  channels.listen("menu:shortcuts", ShortcutPrefs, (changes, window) => {
    menu.setShortcuts(window, changes);
  });
  channels.listen("open-external", ExternalUrl, (url) => {
    apps.openExternal(url).catch((error) => console.warn("The browser didn’t open:", error));
  });
}
