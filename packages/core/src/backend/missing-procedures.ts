/** What the backend doesn’t answer yet. Names only ever leave this list. */
export const MISSING: ReadonlySet<string> = new Set([
  "server.updates",
  "server.update",
  "dictation.status",
  "dictation.prepare",
  "dictation.start",
  "dictation.audio",
  "dictation.stop",
  "dictation.cancel",
]);
