/*
 * Lists what is known of one memory entry, or of a fixed section, as names with values: project,
 * last update, summary and details. Each value has a fallback, so a section that was never written
 * still shows a full list.
 */
import type { MemoryEntry } from "@velmora/protocol/memory";
import { lazy, type ReactNode, Suspense } from "react";
import { useProjects } from "../../client/project-queries.ts";
import { formatDate } from "../../client/time-format.ts";
import {
  type FixedSection,
  fixedMemorySummary,
  isEmptyEntry,
  useMemoryPersonName,
} from "./memory-texts.ts";

/**
 * Loads the Markdown code only when there are details to show, with the plain text standing in
 * meanwhile. lazy expects a default export, so the named one is wrapped as such. It has to stay
 * outside the component, or each render would make a new type and mount it again.
 */
const ProseMarkdown = lazy(async () => ({
  default: (await import("../../conversation/markdown/prose-markdown.tsx")).ProseMarkdown,
}));

interface MemoryFactsProps {
  entry: MemoryEntry | undefined;
  fixed: FixedSection | undefined;
}

export function MemoryFacts({ entry, fixed }: MemoryFactsProps) {
  const name = useMemoryPersonName();
  const { data: projects = [] } = useProjects();
  // Not found while the projects load or if the list lacks it; the row then reads just "Project".
  const project = projects.find(({ id }) => id === entry?.projectId);
  // An entry without content counts as not written, so its date isn't shown.
  const isWritten = entry && !isEmptyEntry(entry);
  return (
    <dl className="flex flex-col gap-3">
      {entry?.projectId && <Fact name="Project">{project?.name ?? "Project"}</Fact>}
      <Fact name="Last updated">{isWritten ? formatDate(entry.updatedAt) : "Not yet"}</Fact>
      <Fact name="Summary">{fixed ? fixedMemorySummary(fixed, name) : entry?.summary || "—"}</Fact>
      <Fact name="Details">
        {entry?.details.trim() ? (
          <Suspense fallback={<p className="whitespace-pre-wrap">{entry.details}</p>}>
            <ProseMarkdown text={entry.details} streaming={false} />
          </Suspense>
        ) : (
          "Nothing yet. Tell Velmora below."
        )}
      </Fact>
    </dl>
  );
}

function Fact({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div className="flex gap-4 narrow:flex-col narrow:gap-0.5">
      <dt className="w-28 shrink-0 text-muted">{name}</dt>
      <dd className="min-w-0 flex-1 select-text">{children}</dd>
    </div>
  );
}
