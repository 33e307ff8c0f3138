/*
 * Shows a gallery of artifacts with a row of chips that narrows it to one type. The chosen type
 * lives in the page and goes to the grid, which asks the library hook for the matching list and
 * draws loading, empty or filled states from it.
 */
import type { ArtifactType } from "@velmora/protocol/workspaces";
import { useState } from "react";
import { useArtifactLibrary } from "../client/artifact-library.ts";
import { artifactKinds } from "../conversation/artifacts/artifact-kinds.ts";
import { Button } from "../kit/button.tsx";
import { ArtifactCard } from "./artifacts/artifact-card.tsx";
import { ArtifactsEmptyState } from "./artifacts/artifacts-empty-state.tsx";
import { FilterChip } from "./filter-chip.tsx";
import { LibraryPage } from "./library-page.tsx";
import { LoadingLine } from "./loading-line.tsx";

/**
 * Object.entries widens the keys to string, hence the cast. The chips follow the order of the
 * record's keys.
 */
const kinds = Object.entries(artifactKinds) as [ArtifactType, { label: string }][];

/** Everything that the assistant built, across all conversations. */
export default function ArtifactsGallery() {
  // Null means every type, and is also what the All chip sets.
  const [type, setType] = useState<ArtifactType | null>(null);
  return (
    <LibraryPage title="Artifacts">
      <fieldset aria-label="Type" className="mb-4 flex flex-wrap gap-1">
        <FilterChip pressed={type === null} onClick={() => setType(null)}>
          All
        </FilterChip>
        {kinds.map(([kind, { label }]) => (
          <FilterChip key={kind} pressed={type === kind} onClick={() => setType(kind)}>
            {label}
          </FilterChip>
        ))}
      </fieldset>
      <ArtifactGrid key={type} type={type} />
    </LibraryPage>
  );
}

/**
 * The page uses the type as this component's key, so another type mounts a fresh grid and no local
 * state is carried over.
 */
function ArtifactGrid({ type }: { type: ArtifactType | null }) {
  const { list, loadMore, isLoadingMore } = useArtifactLibrary(type);
  if (!list) return <LoadingLine label="Loading artifacts" />;
  // Without a filter an empty list means there are no artifacts at all, which gets the full empty
  // state; with one, only a line naming the type.
  if (list.items.length === 0) {
    if (!type) return <ArtifactsEmptyState />;
    return (
      <p className="py-10 text-center text-muted">No {artifactKinds[type].label} artifacts yet.</p>
    );
  }
  // The 136px placeholder matches the fixed height of a card, so the scrollbar stays steady while
  // cards out of view are skipped. The button is there only as long as the list has a next cursor.
  return (
    <>
      <ul aria-label="Artifacts" className="grid gap-3 @xl:grid-cols-2 @3xl:grid-cols-3">
        {list.items.map((artifact) => (
          // Only what is in view gets drawn.
          <li
            key={artifact.id}
            className="min-w-0 [contain-intrinsic-size:auto_136px] [content-visibility:auto]"
          >
            <ArtifactCard artifact={artifact} />
          </li>
        ))}
      </ul>
      {list.nextCursor && (
        <Button loading={isLoadingMore} onClick={loadMore} className="mx-auto mt-5">
          Show more
        </Button>
      )}
    </>
  );
}
