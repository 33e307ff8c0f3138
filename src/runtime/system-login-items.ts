/*
 * Turns opening at login on and off, by an agent file on macOS and by a registry entry on Windows.
 * The system's own entry is the only state: nothing is remembered here, and each question looks
 * there again.
 */
import { existsSync } from "node:fs";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { APP } from "@velmora/protocol/app";
import { escapeAttr } from "@velmora/protocol/escape-attr";
import type { LoginItems } from "./login-items.ts";
import { type RunProgram, runProgram } from "./run-program.ts";

/** `command` is what starts the app, with its arguments. */
export function systemLoginItems(
  platform: string,
  command: readonly string[],
  home: string = homedir(),
  run: RunProgram = runProgram,
): LoginItems {
  // Any platform but win32 gets the macOS agent, so the caller must not ask for others.
  return platform === "win32" ? windowsLoginItems(command, run) : macLoginItems(command, home);
}

/** An agent that macOS starts once at each login. */
function macLoginItems(command: readonly string[], home: string): LoginItems {
  const file = join(home, "Library/LaunchAgents", `${APP.id}.plist`);
  const parts = command.map((part) => `    <string>${escapeAttr(part)}</string>`);
  const text = `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>Label</key>
  <string>${APP.id}</string>
  <key>ProgramArguments</key>
  <array>
${parts.join("\n")}
  </array>
  <key>RunAtLoad</key>
  <true/>
</dict>
</plist>
`;
  return {
    // Only the file's presence counts, not the command in it. Turning it on again writes the
    // current command.
    isOn: async () => existsSync(file),
    async set(on) {
      if (!on) return await rm(file, { force: true });
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, text);
    },
  };
}

const RUN_KEY = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Run`;

function windowsLoginItems(command: readonly string[], run: RunProgram): LoginItems {
  // Shared by query, add and delete, so that all three mean the same entry.
  const value = [RUN_KEY, "/v", APP.name];
  // No path on Windows holds a quotation mark.
  const line = command.map((part) => `"${part}"`).join(" ");
  const isOn = async () => (await run("reg", ["query", ...value])).code === 0;
  return {
    isOn,
    async set(on) {
      // With /f, reg doesn't ask before it overwrites or deletes; nobody is there to answer.
      const change = on
        ? ["add", ...value, "/t", "REG_SZ", "/d", line, "/f"]
        : ["delete", ...value, "/f"];
      // Removing what isn't there fails, and is fine.
      const { code, stderr } = await run("reg", change);
      // A failed add always throws. A failed delete throws only when the entry is still there
      // afterwards.
      if (code !== 0 && (on || (await isOn()))) throw new Error(stderr.trim());
    },
  };
}
