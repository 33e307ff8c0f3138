/*
 * Checks which outside programs the desktop code starts, and with what arguments, on Linux, macOS
 * and Windows. The platform is passed in as a text and a fake runner takes the place of the real
 * one, so every platform's case runs on any computer. The fake notes each command and gives a set
 * answer; the tests then compare the notes, the returned value, or both.
 */
import { expect, test } from "vitest";
import { openInEditor } from "../main/files/open-in-editor.ts";
import { handleLinks } from "../main/system/link-handler.ts";
import { trialWindow } from "../main/trial-window.ts";
import { findBrowser } from "./browser/find-browser.ts";
import { desktopApps } from "./desktop-apps.ts";
import { desktopDialogs } from "./desktop-dialogs.ts";
import type { Dialogs } from "./dialogs.ts";
import type { RunProgram } from "./run-program.ts";

/** Notes what was run, and answers as the program would. */
function recorded(stdout = "", code = 0) {
  const ran: string[][] = [];
  const run: RunProgram = async (file, args) => {
    ran.push([file, ...args]);
    // Filled in even for code 0, so the successful cases also show that text on stderr alone isn't
    // taken for a failure.
    return { code, stdout, stderr: "No such thing." };
  };
  return { ran, run };
}

/**
 * It has no methods, so falling back to it would throw a TypeError.
 */
const noDialogs = {} as Dialogs;
const title = `Open “it's” $HOME`;

test.each([
  ["linux", "/home/ada/shop\n", "zenity"],
  ["darwin", "/Users/ada/shop\n", "/usr/bin/osascript"],
  ["win32", "C:\\shop\r\n", "powershell.exe"],
])("on %s a folder is chosen in the system's own dialog", async (platform, answer, program) => {
  const { ran, run } = recorded(answer);
  const dialogs = desktopDialogs(platform, run, noDialogs);
  expect(await dialogs.pickFolder(trialWindow(), { title })).toBe(answer.trim());
  expect(ran[0]?.[0]).toBe(program);
  // Exit code 1 without output means that the person cancelled. That must give null, not a
  // question in the window.
  const cancelled = desktopDialogs(platform, recorded("", 1).run, noDialogs);
  expect(await cancelled.pickFolder(trialWindow(), { title })).toBeNull();
});

test("no text of a dialog on Windows is read as a command", async () => {
  const { ran, run } = recorded();
  await desktopDialogs("win32", run, noDialogs).showError("Oh", "it’s '; Remove-Item C:\\ #");
  // The last argument is the script as base64 of UTF-16LE, the form in which PowerShell takes an
  // encoded command.
  const script = Buffer.from(ran[0]?.at(-1) ?? "", "base64").toString("utf16le");
  // PowerShell ends a single-quoted text at ’ as well as at ', so both are doubled: it’s ' becomes
  // it’’s ''.
  expect(script).toContain("Show('it’’s ''; Remove-Item C:\\ #', 'Oh')");
});

test("where there is no dialog program, the window asks", async () => {
  // A runner that throws means the program couldn't be started, unlike exit code 1 above.
  const run = async () => {
    throw new Error("ENOENT");
  };
  const others = { ...noDialogs, pickFolder: async () => "/shop" };
  const dialogs = desktopDialogs("linux", run, others);
  expect(await dialogs.pickFolder(trialWindow(), { title })).toBe("/shop");
});

test.each([
  ["linux", [["xdg-open", "https://a.test/?b&c"], ["dbus-send"]]],
  [
    "darwin",
    [
      ["/usr/bin/open", "https://a.test/?b&c"],
      ["/usr/bin/open", "-R", "/a&b"],
    ],
  ],
  [
    "win32",
    [
      ["rundll32.exe", "url.dll,FileProtocolHandler", "https://a.test/?b&c"],
      ["explorer.exe", "/select,/a&b"],
    ],
  ],
])("on %s links and files open in the person's own programs", async (platform, expected) => {
  const { ran, run } = recorded();
  const apps = desktopApps(platform, run);
  await apps.openExternal("https://a.test/?b&c");
  await apps.reveal("/a&b");
  // Each command is cut to the length of what is expected, so of dbus-send only the name is
  // compared. A command too many is kept whole and fails the comparison.
  expect(ran.map((command, at) => command.slice(0, expected[at]?.length))).toEqual(expected);
  await expect(desktopApps("linux", recorded("", 1).run).openPath("/x")).rejects.toThrow(
    "No such thing.",
  );
});

test("an editor on Windows gets a path as one, whatever is in it", async () => {
  const started: unknown[] = [];
  const run: RunProgram = async (file, args, options) => {
    // The variable is noted last, to show that the path travels in the environment and not in the
    // command.
    started.push([file, ...args, options?.env?.VELMORA_FOLDER]);
    return { code: 0, stdout: "", stderr: "" };
  };
  // Written into the command itself, & would begin a second command and %PATH% would be replaced.
  const path = "C:\\a & b%PATH%";
  expect(await openInEditor("vscode", path, { platform: "win32", env: {}, run })).toBe(true);
  expect(started).toEqual([["cmd.exe", "/d", "/s", "/c", "code %VELMORA_FOLDER%", `"${path}"`]]);
});

test("Windows learns which program opens the app's links", async () => {
  const { ran, run } = recorded();
  const command = ["C:\\node.exe", "C:\\my app\\main.ts"];
  await handleLinks({ platform: "win32", command, env: {}, home: "", run });
  const key = "HKCU\\Software\\Classes\\velmora\\shell\\open\\command";
  const line = '"C:\\node.exe" "C:\\my app\\main.ts" "%1"';
  // Only the last command counts here. Its /ve sets the key's default value, where Windows puts
  // the link in place of %1.
  expect(ran.at(-1)).toEqual(["reg", "add", key, "/ve", "/d", line, "/f"]);
});

test.each([
  ["linux", { PATH: "bin:/usr/bin:/snap/bin" }, "/snap/bin/google-chrome"],
  ["darwin", { HOME: "/Users/a" }, "/Users/a/Applications/Chromium.app/Contents/MacOS/Chromium"],
  ["win32", { LOCALAPPDATA: "C:\\a" }, "C:\\a\\Google\\Chrome\\Application\\chrome.exe"],
  ["linux", { PATH: "/usr/bin" }, null],
] as const)("on %s the windows' browser is found where it is", (platform, env, found) => {
  // Only the expected path exists here. With null no path does, so nothing may be found.
  expect(findBrowser(platform, env, (path) => path === found)).toBe(found);
});
