/** What macOS and Windows are asked, by the commands that reach them. */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, test } from "vitest";
import type { RunProgram } from "./run-program.ts";
import { systemLoginItems } from "./system-login-items.ts";
import { windowsShortcutFiles } from "./windows-shortcut-files.ts";

test("Windows opens the app at login by an entry in its registry", async () => {
  const registry = new Map<string, string>();
  // The skipped argument is /v. After the name, add goes on with /t, REG_SZ, /d and the command
  // line, so rest[3] is that line.
  const run: RunProgram = async (_reg, [verb, key, , name, ...rest]) => {
    const entry = `${key} ${name}`;
    if (verb === "add") registry.set(entry, rest[3] ?? "");
    // Looked up after adding but before deleting, so that deleting succeeds only when the entry
    // was there, as with reg itself.
    const found = registry.has(entry);
    if (verb === "delete") registry.delete(entry);
    return { code: found ? 0 : 1, stdout: "", stderr: "" };
  };
  const item = systemLoginItems("win32", [String.raw`C:\My Apps\Velmora.exe`], "", run);
  // Nothing is there yet: the delete fails with 1, the query after it too, and so no error may
  // come.
  await item.set(false);
  await item.set(true);
  expect(await item.isOn()).toBe(true);
  expect([...registry.values()]).toEqual([String.raw`"C:\My Apps\Velmora.exe"`]);
  await item.set(false);
  expect(await item.isOn()).toBe(false);
});

test("macOS opens the app at login by an agent of the person's", async () => {
  const home = trialFolder();
  const item = systemLoginItems("darwin", ["/Applications/A & B.app/velmora"], home);
  await item.set(true);
  const file = join(home, "Library/LaunchAgents/dev.velmora.app.plist");
  // A bare & would make the plist invalid XML.
  expect(await readFile(file, "utf8")).toContain("<string>/Applications/A &amp; B.app/velmora<");
  await item.set(false);
  expect(await item.isOn()).toBe(false);
});

test("a Windows shortcut is read and changed without its path in the script", async () => {
  const asked: unknown[] = [];
  let stdout = JSON.stringify({ target: "C:\\a.exe", icon: "C:\\a, b.ico,-2" });
  const files = windowsShortcutFiles(async (_file, args, options) => {
    // Checked at every call: the name could close a quoted text and start a command, so it may
    // only come through the environment.
    expect(args.join(" ")).not.toContain("'; calc");
    asked.push(JSON.parse(options?.env?.VELMORA_SHORTCUT ?? ""));
    return { code: 0, stdout, stderr: "" };
  });
  const path = "C:\\'; calc.lnk";
  // The icon is split at its last comma, because the path may hold commas too: the index is -2 and
  // the rest is the path.
  expect(await files.read(path)).toEqual({
    target: "C:\\a.exe",
    icon: "C:\\a, b.ico",
    iconIndex: -2,
  });
  stdout = JSON.stringify({ target: "C:\\a.exe", icon: ",0" });
  // An empty icon path means that the shortcut names none, so neither icon nor index is given.
  expect(await files.read(path)).toEqual({ target: "C:\\a.exe" });
  expect(await files.update(path, { target: "C:\\b.exe", icon: "C:\\b.ico" })).toBe(true);
  // An index that isn't named is written as 0, and a missing id as an empty text.
  expect(asked.at(-1)).toEqual({ path, target: "C:\\b.exe", icon: "C:\\b.ico,0", id: "" });
});
