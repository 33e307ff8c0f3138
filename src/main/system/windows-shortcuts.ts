/*
 * Finds the app's `.lnk` files on Windows and rewrites those whose target or icon is out of date.
 * `repairOwnShortcuts` gathers the candidate paths, settles the icon and hands both to
 * `repairShortcuts`, which reads and updates each file through `ShortcutFiles`. A version kept in
 * the user data folder decides whether shortcuts that are already right are written again. The
 * system's icon cache is refreshed only when at least one file was rewritten.
 */
import { existsSync } from "node:fs";
import { readdir, readFile, writeFile } from "node:fs/promises";
import { join, win32 } from "node:path";
import { APP } from "@velmora/protocol/app";
import type { AppPaths } from "../../runtime/app-paths.ts";
import type { RunProgram } from "../../runtime/run-program.ts";
import type { ShortcutFiles } from "../../runtime/shortcut-files.ts";
import type { MainLog } from "../user-data/main-log.ts";
import { shortcutIcon, windowIcon } from "./window-icon.ts";

type Environment = Readonly<Record<string, string | undefined>>;

export interface ShortcutCheck {
  readonly platform: string;
  readonly paths: AppPaths;
  readonly env: Environment;
  readonly version: string;
  readonly files: ShortcutFiles;
  readonly run: RunProgram;
  readonly log: Pick<MainLog, "write" | "writeFailure">;
}

/**
 * Mends the app's shortcuts on Windows, which an update may leave with an old program or icon. After
 * an update all of them are written anew, so that the system shows the new icon.
 */
export async function repairOwnShortcuts(check: ShortcutCheck): Promise<void> {
  const { platform, paths, env, version, files, log } = check;
  const testFolder = env.VELMORA_SHORTCUT_TEST_DIR;
  // Without a test folder an unpackaged run stops here, as it would otherwise point installed
  // shortcuts at its own executable.
  if (platform !== "win32" || !(paths.isPackaged || testFolder)) return;
  const executable = env.VELMORA_SHORTCUT_TEST_EXE || paths.executable;
  const marker = join(paths.userData, "shortcuts-version");
  // A missing marker reads as an empty string, which differs from a version such as 1.2.0, so a
  // first run rewrites the shortcuts too.
  const lastVersion = (await readFile(marker, "utf8").catch(() => "")).trim();
  const candidates = testFolder
    ? [join(testFolder, SHORTCUT)]
    : await shortcutPaths(env, paths.desktop);
  const icon = await shortcutIcon(windowIcon(paths, platform), paths.userData).catch((error) => {
    log.writeFailure("shortcut icon copy failed", error);
    return null;
  });
  const refresh = lastVersion !== version;
  // When the icon couldn't be copied, the shortcut takes the one inside the executable.
  const target = { executable, icon: icon ?? executable };
  const rewritten = await repairShortcuts(candidates, target, files, refresh);
  if (rewritten.length > 0) {
    refreshIconCache(check);
    log.write(`shortcuts rewritten: ${rewritten.join(", ")}`);
  }
  // Comes last: if the repair throws, the old version stays in the marker and the next start
  // refreshes again.
  await writeFile(marker, version).catch(() => {});
}

const SHORTCUT = `${APP.name}.lnk`;

/** Where the app's shortcuts may be. */
export async function shortcutPaths(
  env: Environment,
  desktop: string,
  list: (folder: string) => Promise<readonly string[]> = readdir,
): Promise<string[]> {
  const startMenu = String.raw`Microsoft\Windows\Start Menu\Programs`;
  const taskbar =
    env.APPDATA &&
    win32.join(
      env.APPDATA,
      String.raw`Microsoft\Internet Explorer\Quick Launch\User Pinned\TaskBar`,
    );
  const allUsers = env.ProgramData || env.PROGRAMDATA;
  const pinned = taskbar ? await list(taskbar).catch(() => []) : [];
  // The set drops exact repeats: a pinned shortcut that still has its usual name is found both by
  // that name and in the folder's listing.
  return [
    ...new Set([
      win32.join(desktop, SHORTCUT),
      ...(env.APPDATA ? [win32.join(env.APPDATA, startMenu, SHORTCUT)] : []),
      ...(taskbar ? [win32.join(taskbar, SHORTCUT)] : []),
      ...(allUsers ? [win32.join(allUsers, startMenu, SHORTCUT)] : []),
      ...(env.PUBLIC ? [win32.join(env.PUBLIC, "Desktop", SHORTCUT)] : []),
      // The person may have renamed them.
      ...pinned
        .filter((name) => /\.lnk$/i.test(name))
        .map((name) => win32.join(taskbar || "", name)),
    ]),
  ];
}

/** Answers which ones were written anew. Shortcuts to other programs are never touched. */
export async function repairShortcuts(
  candidates: readonly string[],
  { executable, icon }: { readonly executable: string; readonly icon: string },
  files: ShortcutFiles,
  refresh: boolean,
  exists: (path: string) => boolean = existsSync,
): Promise<string[]> {
  const rewritten: string[] = [];
  for (const path of candidates.filter(exists)) {
    const shortcut = await files.read(path);
    // Goes by the file name alone, in any letter case and any folder, so a shortcut into a former
    // install folder still counts as the app's own.
    const isOwn =
      shortcut && win32.basename(shortcut.target).toLowerCase() === `${APP.name}.exe`.toLowerCase();
    if (!isOwn) continue;
    // A shortcut without an icon compares as an empty path and so counts as wrong. An index other
    // than 0 does too, since 0 is what gets written.
    const isRight =
      isSamePath(shortcut.target, executable) &&
      isSamePath(shortcut.icon ?? "", icon) &&
      !shortcut.iconIndex;
    if (isRight && !refresh) continue;
    const change = { target: executable, icon, iconIndex: 0, appUserModelId: APP.id };
    if (await files.update(path, change)) rewritten.push(path);
  }
  return rewritten;
}

/**
 * `C:/Apps/a.exe` and `c:\apps\A.exe` count as the same. Parts such as `..` aren't resolved.
 */
const isSamePath = (a: string, b: string) =>
  a.replaceAll("/", "\\").toLowerCase() === b.replaceAll("/", "\\").toLowerCase();

function refreshIconCache({ env, run }: ShortcutCheck): void {
  const program = win32.join(env.SystemRoot || String.raw`C:\Windows`, "System32", "ie4uinit.exe");
  // Windows shows the new icons later without it.
  run(program, ["-show"]).catch(() => {});
}
