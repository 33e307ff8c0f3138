/*
 * Writes the state that an artifact's page reported as text for the model. Title and state come
 * from outside the system's own wording, so tags in both are escaped before they go in.
 */
import { escapeTags } from "@velmora/protocol/tags";
import type { ArtifactState } from "../artifacts/artifact-repo.ts";

/**
 * In seconds, as `ago` converts its milliseconds first.
 */
const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** Tells the model what a person set in an artifact's page. */
export function renderArtifactState(
  title: string,
  { at, state, version }: Pick<ArtifactState, "at" | "state" | "version">,
  latestVersion: number,
  now: number,
): string {
  const older =
    version < latestVersion
      ? ` It was reported by version ${version}; the latest is version ${latestVersion}, which hasn't reported anything yet.`
      : "";
  return `What the person has set in the artifact "${escapeTags(title)}" (${ago(now - at)}), as its page reports it in JSON.${older}\n${escapeTags(state)}`;
}

export function ago(ms: number): string {
  // A time in the future counts as zero and reads "just now". 90,000 ms is 90 seconds, which
  // rounds to "2 min ago".
  const seconds = Math.round(Math.max(0, ms) / 1000);
  if (seconds < MINUTE) return "just now";
  if (seconds < HOUR) return `${Math.round(seconds / MINUTE)} min ago`;
  if (seconds < DAY) return `${Math.round(seconds / HOUR)} h ago`;
  return `${Math.round(seconds / DAY)} d ago`;
}
