/*
 * Lists, for one operating system, the browsers that can be served, each with the place for its
 * host manifest and the paths that show it is installed. It only puts paths together and never
 * looks at the disk; checking `seenAt` and writing to `hosts` are left to the caller. A platform
 * that isn't known gives an empty list.
 */
import { join } from "node:path";
import type { BrowserKind } from "./host-files.ts";

/** Where a browser looks for the programs that its extensions may start. */
export interface BrowserHome {
  readonly name: string;
  readonly kind: BrowserKind;
  /** The folder for manifests; on Windows the registry key. */
  readonly hosts: string;
  /** It is installed when one of these exists. */
  readonly seenAt: readonly string[];
}

export function browserHomes(
  platform: string,
  home: string,
  env: Readonly<Record<string, string | undefined>> = {},
): readonly BrowserHome[] {
  switch (platform) {
    case "darwin":
      return onMac(join(home, "Library/Application Support"));
    case "linux":
      // With `||`, an empty XDG_CONFIG_HOME falls back to ~/.config just as an unset one does.
      return onLinux(home, env.XDG_CONFIG_HOME || join(home, ".config"));
    case "win32":
      return onWindows();
    default:
      return [];
  }
}

function onMac(support: string): BrowserHome[] {
  // Either folder is a sign of Firefox, but its manifest goes under Mozilla in both cases.
  const firefox = ["Firefox", "Mozilla"].map((folder) => join(support, folder));
  return [
    chromium("Google Chrome", join(support, "Google/Chrome")),
    chromium("Google Chrome Beta", join(support, "Google/Chrome Beta")),
    chromium("Google Chrome Canary", join(support, "Google/Chrome Canary")),
    chromium("Chromium", join(support, "Chromium")),
    chromium("Brave", join(support, "BraveSoftware/Brave-Browser")),
    chromium("Microsoft Edge", join(support, "Microsoft Edge")),
    chromium("Arc", join(support, "Arc/User Data")),
    chromium("Vivaldi", join(support, "Vivaldi")),
    {
      name: "Firefox",
      kind: "firefox",
      hosts: join(support, "Mozilla/NativeMessagingHosts"),
      seenAt: firefox,
    },
  ];
}

function onLinux(home: string, config: string): BrowserHome[] {
  // Firefox's folder hangs on the home folder, so XDG_CONFIG_HOME doesn't move it. The snap folder
  // is only a sign that Firefox is there; no manifest goes into it.
  const mozilla = join(home, ".mozilla");
  return [
    chromium("Google Chrome", join(config, "google-chrome")),
    chromium("Chromium", join(config, "chromium")),
    chromium("Brave", join(config, "BraveSoftware/Brave-Browser")),
    chromium("Microsoft Edge", join(config, "microsoft-edge")),
    chromium("Vivaldi", join(config, "vivaldi")),
    {
      name: "Firefox",
      kind: "firefox",
      hosts: join(mozilla, "native-messaging-hosts"),
      seenAt: [mozilla, join(home, "snap/firefox")],
    },
  ];
}

function onWindows(): BrowserHome[] {
  // For Chrome, `hosts` becomes HKCU\Software\Google\Chrome\NativeMessagingHosts. With `seenAt`
  // empty, a check for existing paths would drop each of these entries, so they must not go
  // through one.
  const inRegistry = (name: string, key: string, kind: BrowserKind = "chromium"): BrowserHome => ({
    name,
    kind,
    hosts: `HKCU\\Software\\${key}\\NativeMessagingHosts`,
    seenAt: [],
  });
  return [
    inRegistry("Google Chrome", String.raw`Google\Chrome`),
    inRegistry("Microsoft Edge", String.raw`Microsoft\Edge`),
    inRegistry("Brave", String.raw`BraveSoftware\Brave-Browser`),
    inRegistry("Firefox", "Mozilla", "firefox"),
  ];
}

/**
 * One folder serves as both sign and parent: ~/.config/chromium is looked for, and the manifest
 * goes to ~/.config/chromium/NativeMessagingHosts.
 */
const chromium = (name: string, folder: string): BrowserHome => ({
  name,
  kind: "chromium",
  hosts: join(folder, "NativeMessagingHosts"),
  seenAt: [folder],
});
