/*
 * Gives the deny list that new settings start with, chosen by platform and turned from id-to-name
 * tables into app records. Elsewhere an app counts as denied only if its id is exactly equal, so
 * an entry must be spelled as the installed apps are, case included.
 */
import type { ComputerApp } from "@velmora/protocol/computer";

/** The apps that are denied until the person says otherwise: those that keep passwords. */
export function seededDenied(platform: string): readonly ComputerApp[] {
  if (platform === "linux") return apps(LINUX);
  // Any platform besides Linux and Windows gets the macOS list.
  return apps(platform === "win32" ? WINDOWS : MAC);
}

const apps = (names: Readonly<Record<string, string>>): ComputerApp[] =>
  Object.entries(names).map(([id, name]) => ({ id, name }));

const MAC = {
  "com.1password.1password": "1Password",
  "com.bitwarden.desktop": "Bitwarden",
  "com.apple.Passwords": "Passwords",
  "me.proton.pass.electron": "Proton Pass",
  "org.keepassxc.keepassxc": "KeePassXC",
  "com.dashlane.dashlanephonefinal": "Dashlane",
};

const WINDOWS = {
  "1password.exe": "1Password",
  "bitwarden.exe": "Bitwarden",
  "8bitSolutionsLLC.bitwardendesktop_h4e712dmw3xyy": "Bitwarden (Microsoft Store)",
  "keepassxc.exe": "KeePassXC",
  "keepass.exe": "KeePass",
  "proton pass.exe": "Proton Pass",
  "enpass.exe": "Enpass",
};

/**
 * One app can have several ids, depending on how it was installed. Each needs its own entry, and
 * the name in brackets tells them apart for the person.
 */
const LINUX = {
  "1password": "1Password",
  bitwarden: "Bitwarden",
  "com.bitwarden.desktop": "Bitwarden (Flatpak)",
  keepassxc: "KeePassXC",
  "org.keepassxc.KeePassXC": "KeePassXC (Flatpak)",
  keepass2: "KeePass",
  "org.gnome.seahorse.Application": "Passwords and Keys",
  seahorse: "Seahorse",
  enpass: "Enpass",
  "proton-pass": "Proton Pass",
  "org.kde.kwalletmanager5": "KWalletManager",
};
