/*
 * Shows one changed file as a section that folds, with its name, status and counts in the header
 * and its diff below. What can be done depends on the handlers passed in: staging belongs to the
 * file, rejecting to a single hunk. The body either draws the rows or says in a sentence why there
 * are none to draw.
 */
import { useState } from "react";
import { Button } from "../../kit/button.tsx";
import { Checkbox } from "../../kit/checkbox.tsx";
import { DiffStat } from "../../kit/diff-stat.tsx";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { type ChangedFile, diffFileAnchor, gitStatusLetters } from "./changed-files.ts";
import { DiffView } from "./diff-view.tsx";

export interface FileDiffSectionProps {
  file: ChangedFile;
  /** A git action runs. */
  busy: boolean;
  /**
   * The checkbox appears only with this handler and a `staged` that isn't null.
   */
  onStage?: (staged: boolean) => void;
  /** Takes one hunk back. */
  onReject?: ((hunk: number) => void) | undefined;
}

export function FileDiffSection({ file, busy, onStage, onReject }: FileDiffSectionProps) {
  // Each section starts open and folds by itself. Folding unmounts the body, so the diff is built
  // anew when it opens again.
  const [open, setOpen] = useState(true);
  const { path, status, staged, diff } = file;
  return (
    <section
      id={diffFileAnchor(path)}
      aria-label={path}
      className="overflow-hidden rounded-lg border"
    >
      <header className="flex h-8.5 items-center gap-2 bg-surface-sunken px-2.5">
        {staged !== null && onStage && (
          <Checkbox
            aria-label={`Stage ${path}`}
            checked={staged}
            disabled={busy}
            onCheckedChange={onStage}
          />
        )}
        <button
          type="button"
          aria-expanded={open}
          onClick={() => setOpen(!open)}
          className="flex min-w-0 flex-1 items-center gap-1.5 text-left text-sm"
        >
          <DisclosureChevron open={open} />
          <span className="min-w-0 flex-1 truncate font-mono">{path}</span>
          <span title={status} className="text-muted text-xs">
            {gitStatusLetters[status]}
          </span>
          {diff && !diff.binary && <DiffStat added={diff.added} removed={diff.removed} />}
        </button>
      </header>
      {open && <FileDiffBody {...{ file, busy, onReject }} />}
    </section>
  );
}

/**
 * The order of the checks matters: a binary file without hunks has no rows either, and would
 * otherwise be called empty. The language is what follows the last dot of the path, so
 * `a/b.test.ts` gives `ts`, and a path without a dot is passed whole.
 */
function FileDiffBody({ file, busy, onReject }: FileDiffSectionProps) {
  const { diff, path } = file;
  const note = (text: string) => <p className="px-3 py-2 text-muted text-sm">{text}</p>;
  if (!diff) return note("No diff to show.");
  if (diff.binary) return note("Binary file changed.");
  if (diff.rows.length === 0) return note("Empty file.");
  return (
    <DiffView
      rows={diff.rows}
      language={path.split(".").at(-1) ?? ""}
      lineNumbers
      hunkAction={
        onReject &&
        ((hunk) => (
          <Button size="sm" disabled={busy} onClick={() => onReject(hunk)}>
            Reject
          </Button>
        ))
      }
    />
  );
}
