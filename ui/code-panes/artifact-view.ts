/*
 * Describes the choice made in the Artifact pane, and finds the artifact that it means.
 */
import type { ArtifactSummary } from "@velmora/protocol/workspaces";
import type { ArtifactView } from "../conversation/artifacts/artifact-body.tsx";

/** What the Artifact pane shows; without a choice, the newest. */
export interface ArtifactViewState {
  readonly artifactId: string | null;
  /**
   * Null leaves it to the version that the summary names.
   */
  readonly version: number | null;
  readonly view: ArtifactView;
}

export const emptyArtifactView: ArtifactViewState = {
  artifactId: null,
  version: null,
  view: "preview",
};

export function latestArtifact(
  artifacts: Readonly<Record<string, ArtifactSummary>>,
  id: string | null,
): ArtifactSummary | undefined {
  const chosen = id === null ? undefined : artifacts[id];
  if (chosen) return chosen;
  // Only a greater `updatedAt` replaces the candidate, so of equal ones the first stays; without
  // artifacts the result is undefined.
  let newest: ArtifactSummary | undefined;
  for (const artifact of Object.values(artifacts))
    if (!newest || artifact.updatedAt > newest.updatedAt) newest = artifact;
  return newest;
}
