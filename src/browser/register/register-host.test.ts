/*
 * Runs the registration against a throwaway home folder and looks at what it leaves there:
 * manifests on macOS and Linux, calls to `reg` on Windows. The platform is passed in as a value,
 * so all three cases run on any system. A fake `run` and `log` record the programs started and the
 * failures told.
 */
import { existsSync } from "node:fs";
import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, test, vi } from "vitest";
import { hostScript } from "./host-files.ts";
import { registerHost } from "./register-host.ts";

const start = { executable: "/node", script: "/host.ts", socket: "/sock", tokenFile: "/token" };

/**
 * The home folder is also the configuration folder, so the launcher lands in its "browser" folder.
 * `run` reports success unless a test says otherwise.
 */
function trial(platform: string) {
  const home = trialFolder();
  const log = vi.fn();
  const run = vi.fn(async () => ({ code: 0, stdout: "", stderr: "" }));
  const registration = { ...start, platform, home, configDir: home, env: {}, run, log };
  return { home, log, run, register: () => registerHost(registration) };
}

test("on macOS Brave finds the host where Chrome would", async () => {
  const { home, log, register } = trial("darwin");
  const support = join(home, "Library/Application Support");
  // Only Brave's folder exists beforehand, so Chrome's manifest can come only from the extra entry
  // that Brave brings along.
  await mkdir(join(support, "BraveSoftware/Brave-Browser"), { recursive: true });
  await register();
  const manifest = "NativeMessagingHosts/dev.velmora.browser.json";
  for (const browser of ["BraveSoftware/Brave-Browser", "Google/Chrome"]) {
    expect(existsSync(join(support, browser, manifest))).toBe(true);
  }
  expect(existsSync(join(support, "Chromium"))).toBe(false);
  expect(log).not.toHaveBeenCalled();
});

test("on Linux Firefox gets its own manifest, also as a snap", async () => {
  const { home, register } = trial("linux");
  // Only the snap folder exists; the manifest must still go under .mozilla, which registration has
  // to create.
  await mkdir(join(home, "snap/firefox"), { recursive: true });
  await register();
  const file = join(home, ".mozilla/native-messaging-hosts/dev.velmora.browser.json");
  expect(JSON.parse(await readFile(file, "utf8"))).toMatchObject({
    path: join(home, "browser/velmora-browser-host"),
    allowed_extensions: [expect.stringContaining("@")],
  });
});

test("on Windows the registry names the manifests, and no folder's name is a command", async () => {
  const { home, log, run, register } = trial("win32");
  // Only the first call fails. That is the one for Google Chrome, which heads the list, and the
  // browsers after it must still be registered.
  run.mockResolvedValueOnce({ code: 1, stdout: "", stderr: "Access is denied.\r\n" });
  await register();
  const key = String.raw`HKCU\Software\Mozilla\NativeMessagingHosts\dev.velmora.browser`;
  const manifest = join(home, "browser/dev.velmora.browser.firefox.json");
  const args = ["add", key, "/ve", "/t", "REG_SZ", "/d", manifest, "/f"];
  // Firefox is last in the list, so the last call is the one with its own manifest.
  expect(run.mock.calls.at(-1)).toEqual(["reg", args]);
  expect(log.mock.calls).toEqual([
    ["Velmora browser extension: couldn't register with Google Chrome: Access is denied."],
  ]);
  // Inside the quotes "&" stays as it is and "50%" turns into "50%%". The empty last line comes
  // from the line break that ends the script.
  const script = hostScript("win32", { ...start, executable: String.raw`C:\a&b\50%\node.exe` });
  expect(script.split("\r\n")).toEqual([
    "@echo off",
    'set "VELMORA_BROWSER_SOCKET=/sock"',
    'set "VELMORA_BROWSER_TOKEN=/token"',
    String.raw`"C:\a&b\50%%\node.exe" "/host.ts" %*`,
    "",
  ]);
});
