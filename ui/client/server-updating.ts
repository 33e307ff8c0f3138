/** The notice that the server is installing an update, which outlives the reload that follows. */
const STORAGE_KEY = "velmora.serverUpdating";
const VALID_MS = 90_000;

interface Notice {
  readonly until: number;
  readonly version: string | null;
}

export const serverUpdatingToastId = "server-updating";

let notice: Notice | null = null;

export function rememberServerUpdating(version: string | null, now = Date.now()): void {
  notice = { until: now + VALID_MS, version };
  // A browser may refuse its storage: then the notice lasts as long as the page.
  try {
    sessionStorage.setItem(STORAGE_KEY, JSON.stringify(notice));
  } catch {}
}

export function clearServerUpdating(): void {
  notice = null;
  try {
    sessionStorage.removeItem(STORAGE_KEY);
  } catch {}
}

/** The update that is being installed, as far as anybody knows; null when there is none. */
export function readServerUpdating(now = Date.now()): Pick<Notice, "version"> | null {
  const current = notice ?? storedNotice();
  return current && current.until >= now ? { version: current.version } : null;
}

export function serverUpdatingText(version: string | null): string {
  const named = version ? ` (${version})` : "";
  return `Velmora is installing an update${named}. This page reconnects in a moment.`;
}

function storedNotice(): Notice | null {
  try {
    const stored = JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? "null");
    if (typeof stored?.until !== "number") return null;
    return {
      until: stored.until,
      version: typeof stored.version === "string" ? stored.version : null,
    };
  } catch {
    return null;
  }
}
