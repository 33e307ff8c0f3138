import { BROWSER_EXTENSION } from "@velmora/protocol/build";

/** By this name the extension asks its browser for the desktop app. */
export const BROWSER_HOST_NAME = "dev.velmora.browser";

export type BrowserKind = "chromium" | "firefox";

/** What tells a browser which program to start for the extension, and for no other one. */
export function hostManifest(launcher: string, kind: BrowserKind): string {
  const { chromiumIds, firefoxId } = BROWSER_EXTENSION;
  const extension = kind === "firefox" ? "Firefox" : "Chrome";
  const manifest = {
    name: BROWSER_HOST_NAME,
    description: `Velmora for ${extension}: lets the Velmora desktop app work in web pages`,
    path: launcher,
    type: "stdio",
    ...(kind === "firefox"
      ? { allowed_extensions: [firefoxId] }
      : { allowed_origins: chromiumIds.map((id) => `chrome-extension://${id}/`) }),
  };
  return `${JSON.stringify(manifest, null, 2)}\n`;
}

export interface HostStart {
  readonly executable: string;
  /** The host program, which the executable runs. */
  readonly script: string;
  readonly socket: string;
  readonly tokenFile: string;
}

/** The script that starts the host, since a manifest can name neither arguments nor variables. */
export function hostScript(platform: string, start: HostStart): string {
  return platform === "win32" ? windowsScript(start) : posixScript(start);
}

function posixScript({ executable, script, socket, tokenFile }: HostStart): string {
  const quoted = (text: string) => `'${text.replaceAll("'", String.raw`'\''`)}'`;
  const variables = `VELMORA_BROWSER_SOCKET=${quoted(socket)} VELMORA_BROWSER_TOKEN=${quoted(tokenFile)}`;
  return `#!/bin/sh\nexport ${variables}; exec ${quoted(executable)} ${quoted(script)} "$@"\n`;
}

/** Within quotation marks "&" is no command, and a doubled "%" no variable. */
function windowsScript({ executable, script, socket, tokenFile }: HostStart): string {
  const quoted = (text: string) => `"${text.replaceAll("%", "%%")}"`;
  const lines = [
    "@echo off",
    `set ${quoted(`VELMORA_BROWSER_SOCKET=${socket}`)}`,
    `set ${quoted(`VELMORA_BROWSER_TOKEN=${tokenFile}`)}`,
    `${quoted(executable)} ${quoted(script)} %*`,
  ];
  return `${lines.join("\r\n")}\r\n`;
}
