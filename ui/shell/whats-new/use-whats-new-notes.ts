import { APP } from "@velmora/protocol/app";
import { usePrefs } from "../../client/prefs-queries.ts";
import type { ReleaseNote } from "./release-notes.ts";
import { releaseNotesSince } from "./release-notes-since.ts";

/** The news of the person's last update, to be read again; empty when there is none. */
export function useWhatsNewNotes(): readonly ReleaseNote[] {
  const { seen, from } = usePrefs().prefs?.whatsNew ?? { seen: null, from: null };
  return releaseNotesSince(seen === APP.version ? from : seen, APP.version);
}
