/**
 * The method by which the extension's side panel asks the desktop app, not the backend, for a
 * stored file: {sha256} is answered with {mime, dataBase64}.
 */
export const PANEL_BLOB_METHOD = "panel.blob";

/** The largest stored file that the side panel gets. */
export const PANEL_BLOB_MAX = 32 * 1024 * 1024;

/** The first extension that keeps each conversation's tabs together and shows the agent's steps. */
export const BROWSER_SESSIONS_SINCE = "0.2.0";

/** What the browser extension of this version can do. */
export function browserFeatures(extensionVersion: string | null | undefined): {
  readonly sessions: boolean;
} {
  return { sessions: !!extensionVersion && isAtLeast(extensionVersion, BROWSER_SESSIONS_SINCE) };
}

/** By the first three numbers alone: browsers know no pre-releases, so 0.2.0-beta counts as 0.2.0. */
function isAtLeast(version: string, wanted: string): boolean {
  const numbers = (text: string) => text.split(".").map((piece) => Number.parseInt(piece, 10) || 0);
  const has = numbers(version);
  const needs = numbers(wanted);
  for (const place of [0, 1, 2]) {
    const difference = (has[place] ?? 0) - (needs[place] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return true;
}
