/*
 * Puts together the controller for computer use from what the platform and the environment offer.
 * The path of the helper program is settled first, since both the helper and the flag for its
 * presence depend on it. On Linux the session is examined as well, so that the controller gets a
 * reason when there is no X server to work with.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { systemClock } from "@velmora/core/clock";
import { APP } from "@velmora/protocol/app";
import {
  ComputerController,
  type ComputerControllerDeps,
  type LinuxSession,
} from "../../computer/computer-controller.ts";
import { ComputerHelper } from "../../computer/helper/computer-helper.ts";
import { linuxOverlay } from "../../computer/overlay/linux-overlay.ts";
import { inertOverlay } from "../../computer/overlay/overlay-control.ts";
import type { AppPaths } from "../../runtime/app-paths.ts";
import { systemNotifications } from "../../runtime/system-notifications.ts";
import { type OwnWindowsNeeds, ownWindows } from "./own-windows.ts";

type Environment = Readonly<Record<string, string | undefined>>;

export interface ComputerNeeds extends Omit<OwnWindowsNeeds, "notifications"> {
  readonly env: Environment;
  readonly paths: AppPaths;
  readonly settingsPath: string;
  /** Tells this computer's own backend about one of its sessions. */
  readonly event: ComputerControllerDeps["event"];
  readonly changed: () => void;
}

/** What decides about the use of this computer's screen by agents, and does it. */
export function openComputer(needs: ComputerNeeds): ComputerController {
  const { env, paths, settingsPath, event, changed, isHidden } = needs;
  const { platform } = process;
  const path = computerHelper(platform, paths, env);
  // hasHelper needs both a path and a file at it, and existsSync isn't reached for null. The drawn
  // overlay is for Linux runs that somebody watches. Elsewhere than on Linux the spread of false
  // adds no environment key at all.
  return new ComputerController({
    helper: new ComputerHelper(path ?? "", APP.version, systemClock),
    hasHelper: path !== null && existsSync(path),
    settingsPath,
    overlay: platform === "linux" && !isHidden ? linuxOverlay() : inertOverlay,
    windows: ownWindows({ ...needs, notifications: systemNotifications(platform) }),
    event,
    changed,
    platform,
    ...(platform === "linux" && { environment: linuxSession(env) }),
    clock: systemClock,
  });
}

/** The program that sees and works the screen; null where there is none. */
export function computerHelper(
  platform: string,
  { resources, isPackaged }: Pick<AppPaths, "resources" | "isPackaged">,
  env: Environment,
): string | null {
  // A path from the environment wins on every platform, and isn't tested for existence here;
  // openComputer does that.
  if (env.VELMORA_COMPUTER_HELPER) return env.VELMORA_COMPUTER_HELPER;
  // The one for Linux is a part of these sources.
  if (platform === "linux") return join(import.meta.dirname, "../../computer/linux-helper/main.ts");
  // Whatever isn't arm64 counts as x64. Only the Windows name carries it; macOS has one name for
  // both.
  const arch = process.arch === "arm64" ? "arm64" : "x64";
  // A platform outside this table gives undefined, which becomes null below. A packaged app on
  // Windows with arm64 gets computer/velmora-computer-windows-arm64.exe within resources.
  const name = { darwin: "darwin", win32: `windows-${arch}.exe` }[platform];
  const folder = isPackaged ? "computer" : "native/bin";
  return name === undefined ? null : join(resources, folder, `velmora-computer-${name}`);
}

export function linuxSession(env: Environment): LinuxSession {
  // A session type of x11 outweighs WAYLAND_DISPLAY; with another type or none, a set
  // WAYLAND_DISPLAY is enough.
  const isWayland =
    env.XDG_SESSION_TYPE === "wayland" ||
    (Boolean(env.WAYLAND_DISPLAY) && env.XDG_SESSION_TYPE !== "x11");
  const session = isWayland ? "wayland" : "x11";
  // DISPLAY can be set in a Wayland session too, through XWayland, and then apps can be reached. A
  // helper named in the environment skips this test.
  if (env.VELMORA_COMPUTER_HELPER || env.DISPLAY) return { session };
  return {
    session,
    unavailable: isWayland
      ? "This is a Wayland session without XWayland, so there is no X server for Velmora to see and control apps through."
      : "This session has no X server (DISPLAY is not set), so Velmora has no screen to see and control.",
  };
}
