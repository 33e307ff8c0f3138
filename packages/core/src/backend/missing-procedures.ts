/** What the backend doesn’t answer yet. Names only ever leave this list. */
export const MISSING: ReadonlySet<string> = new Set([]);
