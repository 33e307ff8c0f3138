import { compareVersions } from "@velmora/protocol/versions";
import { type ReleaseNote, ReleaseNotes } from "./release-notes.ts";

export const releaseNotesFor = (
  version: string,
  all: readonly ReleaseNote[] = ReleaseNotes,
): ReleaseNote | undefined => all.find((note) => note.version === version);

/**
 * What is new to a person who last saw the news of one version and runs another now. The running version's
 * own news is always part of it; while there is none, nothing is.
 */
export function releaseNotesSince(
  seen: string | null | undefined,
  current: string,
  all: readonly ReleaseNote[] = ReleaseNotes,
): readonly ReleaseNote[] {
  const own = releaseNotesFor(current, all);
  if (!own) return [];
  if (!seen) return [own];
  const newer = all.filter(
    ({ version }) => compareVersions(version, seen) > 0 && compareVersions(version, current) <= 0,
  );
  return newer.length ? newer : [own];
}
