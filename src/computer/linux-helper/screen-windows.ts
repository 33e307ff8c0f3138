import { stat } from "node:fs/promises";
import type { NamedApp, Point, ScreenRect } from "../helper/helper-types.ts";
import type { XServer } from "../x11/x-server.ts";
import type { DesktopEntry } from "./desktop-entries.ts";

/** A window as it stands on the screen, with its frame. */
export interface ScreenWindow {
  readonly id: number;
  /** The app's own window, within the frame that the window manager made. */
  readonly client: number;
  readonly pid: number;
  readonly rect: ScreenRect;
  /** Null when nothing tells whose it is. */
  readonly app: NamedApp | null;
  readonly isVisible: boolean;
  readonly isMinimized: boolean;
}

/** Our own windows say by this class whose they are, whatever browser shows them. */
const OURS = "velmora";
/** It shows that the agent has the mouse, and is nothing to see or click. */
export const OVERLAY_CLASS = "velmora-overlay";

const VIEWABLE = 2;
const ICONIC = 3;

/** All windows of apps, the topmost last. */
export async function screenWindows(
  server: XServer,
  entries: readonly DesktopEntry[],
): Promise<ScreenWindow[]> {
  const { children } = await server.ask("QueryTree", server.root);
  const windows = await Promise.all(
    children.map((id) => describe(server, id, entries).catch(() => null)),
  );
  const known = windows.filter((window) => window !== null);
  // Menus and hints sometimes only share the process with their app.
  return known.map((window) => {
    const other = known.find(({ pid, app }) => app && pid === window.pid && pid > 0);
    return window.app ? window : { ...window, app: other?.app ?? null };
  });
}

export function windowAt(windows: readonly ScreenWindow[], point: Point): ScreenWindow | undefined {
  return windows.findLast(({ rect, isVisible }) => {
    const [across, down] = [point.x - rect.x, point.y - rect.y];
    return isVisible && across >= 0 && down >= 0 && across < rect.width && down < rect.height;
  });
}

async function describe(
  server: XServer,
  id: number,
  entries: readonly DesktopEntry[],
): Promise<ScreenWindow | null> {
  const { mapState, overrideRedirect } = await server.ask("GetWindowAttributes", id);
  const isVisible = mapState === VIEWABLE;
  const managed = overrideRedirect ? null : await managedWindow(server, id);
  // Programs keep windows of their own that nobody ever sees.
  if (!isVisible && managed === null) return null;
  const client = managed ?? id;
  const [geometry, classes, process, state] = await Promise.all([
    server.ask("GetGeometry", id),
    server.property(client, "WM_CLASS"),
    server.property(client, "_NET_WM_PID"),
    server.property(client, "WM_STATE"),
  ]);
  const [instance = "", windowClass = ""] = classes.toString().split("\0");
  if (windowClass === OVERLAY_CLASS) return null;
  const pid = process.length >= 4 ? process.readUInt32LE() : 0;
  const border = geometry.borderWidth;
  return {
    id,
    client,
    pid,
    rect: {
      x: geometry.xPos,
      y: geometry.yPos,
      width: geometry.width + 2 * border,
      height: geometry.height + 2 * border,
    },
    app: windowClass ? await appOf(instance, windowClass, pid, entries) : null,
    isVisible,
    isMinimized: state.length >= 4 && state.readUInt32LE() === ICONIC,
  };
}

/** The window that the window manager put into this frame, or this one itself. */
async function managedWindow(server: XServer, id: number): Promise<number | null> {
  if ((await server.property(id, "WM_STATE")).length > 0) return id;
  const { children } = await server.ask("QueryTree", id);
  for (const child of children) {
    const found = await managedWindow(server, child);
    if (found !== null) return found;
  }
  return null;
}

async function appOf(
  instance: string,
  windowClass: string,
  pid: number,
  entries: readonly DesktopEntry[],
): Promise<NamedApp> {
  const names = [windowClass, instance].map((name) => name.toLowerCase());
  if (names.includes(OURS)) return { id: OURS, name: "Velmora" };
  const entry =
    entries.find((one) => names.includes(one.windowClass.toLowerCase())) ??
    entries.find((one) => names.includes(one.id.toLowerCase()));
  const { id, name } = entry ?? { id: windowClass.toLowerCase(), name: windowClass };
  return { id: `${(await isOfAnotherUser(pid)) ? "elevated:" : ""}${id}`, name };
}

async function isOfAnotherUser(pid: number): Promise<boolean> {
  const owner = pid > 0 ? await stat(`/proc/${pid}`).catch(() => null) : null;
  return owner !== null && owner.uid !== process.getuid?.();
}
