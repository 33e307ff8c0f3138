/*
 * Tests the system helpers mostly with stubs in place of programs and shortcut files. The
 * autostart entry is written to a real trial folder, and one check runs the real `/bin/sh`.
 * `saying` makes a program that prints a fixed text whatever it is asked, and the clock table
 * builds on it to answer by setting name.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, test, vi } from "vitest";
import { type RunProgram, runProgram } from "../../runtime/run-program.ts";
import type { ShortcutFile } from "../../runtime/shortcut-files.ts";
import { systemHourCycle } from "./hour-cycle.ts";
import { autostartEntry } from "./login-item.ts";
import { loginShellPath, mergePaths } from "./login-shell-path.ts";
import { repairShortcuts, shortcutPaths } from "./windows-shortcuts.ts";

const saying =
  (stdout: string): RunProgram =>
  async () => ({ code: 0, stdout, stderr: "" });

test("the app opens at login by an entry that any path can stand in", async () => {
  const env = { XDG_CONFIG_HOME: trialFolder() };
  const item = autostartEntry([String.raw`/opt/"a$b\c%/velmora`, "start"], env);
  expect(await item.isOn()).toBe(false);
  await item.set(true);
  expect(await item.isOn()).toBe(true);
  const file = join(env.XDG_CONFIG_HOME, "autostart/dev.velmora.app.desktop");
  // Characters are escaped twice: the quotation mark gets one backslash, which is then doubled,
  // and the path's own backslash goes from one to two to four. The percent sign is doubled, and
  // the last empty string is the file's closing line break.
  expect((await readFile(file, "utf8")).split("\n")).toEqual([
    "[Desktop Entry]",
    "Type=Application",
    "Name=Velmora",
    String.raw`Exec="/opt/\\"a\\$b\\\\c%%/velmora" "start"`,
    "",
  ]);
  // Same folder, so this replaces the entry above, with the AppImage in place of the passed
  // command.
  await autostartEntry(["/tmp/mounted"], { ...env, APPIMAGE: "/a.AppImage" }).set(true);
  expect(await readFile(file, "utf8")).toContain('Exec="/a.AppImage"\n');
  await item.set(false);
  // Turning it off a second time must not fail, though the file is already gone.
  await item.set(false);
  expect(await item.isOn()).toBe(false);
});

test("programs are found where the person's shell finds them", async () => {
  const env = { ...process.env, SHELL: "/bin/sh", PATH: "/opt/my tools:/usr/bin:/bin" };
  expect(await loginShellPath(env, "linux", runProgram)).toContain("/usr/bin");
  const greeting = saying("Welcome!\n__VELMORA_PATH__/opt\n:/bin__VELMORA_PATH__Bye");
  // Only what stands between the markers counts, and a line break inside it is kept.
  expect(await loginShellPath(env, "linux", greeting)).toBe("/opt\n:/bin");
  expect(await loginShellPath(env, "linux", saying("no marker"))).toBeNull();
  // The empty folder between the two colons is dropped, and the repeated `/usr/bin` keeps its
  // first place.
  expect(mergePaths("/opt/bin:/usr/bin", "/usr/bin::/bin")).toBe("/opt/bin:/usr/bin:/bin");
  expect(mergePaths(null, "")).toBeNull();
  const windows = String.raw`C:\A;C:\B;C:\A`;
  expect(mergePaths(null, windows, ";")).toBe(String.raw`C:\A;C:\B`);
});

const windows = (pattern: string) => ({
  sShortTime: `\r\n  sShortTime    REG_SZ    ${pattern}\r\n`,
});

test.each<[platform: string, settings: Record<string, string>, cycle: string | null]>([
  ["linux", { LANG: "en_US.UTF-8" }, "h12"],
  ["linux", { LANG: "en_US.UTF-8", LC_TIME: "de_DE.UTF-8" }, "h23"],
  ["linux", { LC_ALL: "C", LANG: "en_US" }, null],
  ["linux", { LANG: "no such locale" }, null],
  ["darwin", { AppleLocale: "en_DE\n" }, "h23"],
  ["darwin", { AppleLocale: "pa-Guru_IN@calendar=gregorian\n" }, "h12"],
  ["darwin", { AppleLocale: "en_US\n", AppleICUForce24HourTime: "1\n" }, "h23"],
  ["win32", windows("HH:mm"), "h23"],
  ["win32", windows("h:mm tt"), "h12"],
])("the clock of %s with %o", async (platform, settings, cycle) => {
  // Both `defaults` and `reg` are called with the setting's name as last argument, so that picks
  // the answer. A missing setting prints nothing. The Linux rows run no program and read the same
  // record as their environment.
  const run: RunProgram = async (_program, args) =>
    saying(settings[args.at(-1) ?? ""] ?? "")("", []);
  expect(await systemHourCycle({ platform, run, env: settings })).toBe(cycle);
});

// `right` differs from the executable only in case and slashes and counts as sound until a refresh
// is asked for. `other` starts another program and is left alone even then.
test("only the app's own broken shortcuts are mended, and all of them after an update", async () => {
  const [executable, icon] = [String.raw`C:\Apps\Velmora.exe`, String.raw`C:\Data\app-icon.ico`];
  const shortcuts = new Map<string, ShortcutFile>([
    ["right", { target: "c:/apps/velmora.exe", icon }],
    ["moved", { target: String.raw`C:\Old\Velmora.exe`, icon }],
    ["index", { target: executable, icon, iconIndex: 1 }],
    ["other", { target: String.raw`C:\Apps\Other.exe` }],
  ]);
  // Reports success but leaves the map as it was, so `moved` and `index` are still broken at the
  // second repair.
  const update = vi.fn(async () => true);
  const files = { read: async (path: string) => shortcuts.get(path) ?? null, update };
  const repair = (refresh: boolean) =>
    repairShortcuts([...shortcuts.keys()], { executable, icon }, files, refresh, () => true);
  expect(await repair(false)).toEqual(["moved", "index"]);
  const change = { target: executable, icon, iconIndex: 0, appUserModelId: "dev.velmora.app" };
  expect(update).toHaveBeenCalledWith("moved", change);
  expect(await repair(true)).toEqual(["right", "moved", "index"]);

  const env = { APPDATA: String.raw`C:\Me`, PUBLIC: String.raw`C:\All` };
  // From the listed names, `Chat.LNK` is taken despite its capitals and `x.txt` is not.
  const paths = await shortcutPaths(env, String.raw`D:\Desk`, async () => ["Chat.LNK", "x.txt"]);
  const taskbar = String.raw`C:\Me\Microsoft\Internet Explorer\Quick Launch\User Pinned\TaskBar`;
  expect(paths).toEqual([
    String.raw`D:\Desk\Velmora.lnk`,
    String.raw`C:\Me\Microsoft\Windows\Start Menu\Programs\Velmora.lnk`,
    String.raw`${taskbar}\Velmora.lnk`,
    String.raw`C:\All\Desktop\Velmora.lnk`,
    String.raw`${taskbar}\Chat.LNK`,
  ]);
});
