/*
 * Turns the text of a diff into a list of file sections that can be folded but not staged or
 * rejected, because no handlers are passed on. The list of files above them appears only for more
 * than one file.
 */
import type { WorkspaceDiff } from "@velmora/protocol/workspace-view";
import { useMemo } from "react";
import { pluralCount } from "../../client/plural-count.ts";
import { changedFiles } from "./changed-files.ts";
import { ChangedFilesNav } from "./changed-files-nav.tsx";
import { FileDiffSection } from "./file-diff-section.tsx";
import { parseUnifiedDiff } from "./unified-diff.ts";

export interface ReadOnlyDiffProps extends Pick<WorkspaceDiff, "diff" | "truncated"> {
  showsFiles?: boolean;
}

/** Changes file by file, with nothing to do about them. */
export function ReadOnlyDiff({ diff, truncated, showsFiles = true }: ReadOnlyDiffProps) {
  // Parsing depends on the text alone, so other props can change without repeating it.
  const files = useMemo(() => changedFiles("session", null, parseUnifiedDiff(diff)), [diff]);
  if (!files.length) return <p className="m-auto p-6 text-muted">No changes to show</p>;
  return (
    <div className="flex flex-col gap-2.5">
      <p className="text-secondary text-sm">{pluralCount(files.length, "changed file")}</p>
      {showsFiles && files.length > 1 && <ChangedFilesNav files={files} />}
      {files.map((file) => (
        <FileDiffSection key={file.path} file={file} busy={false} />
      ))}
      {truncated && <p className="text-muted text-sm">The diff is too large to show in full.</p>}
    </div>
  );
}
