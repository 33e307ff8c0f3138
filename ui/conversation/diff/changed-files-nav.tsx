/*
 * Lists the changed files as buttons and scrolls to a file's diff on a click. The target is looked
 * up by the id from `diffFileAnchor` within the parent of this `nav`, so the list and the diffs
 * have to share that parent. If no such element is there, the click does nothing.
 */
import { DiffStat } from "../../kit/diff-stat.tsx";
import { type ChangedFile, diffFileAnchor, gitStatusLetters } from "./changed-files.ts";

/** Leads to each file's changes. */
export function ChangedFilesNav({ files }: { files: readonly ChangedFile[] }) {
  // A dialog may show the same file as the pane behind it.
  const show = (path: string, button: Element) =>
    button
      .closest("nav")
      ?.parentElement?.querySelector(`#${diffFileAnchor(path)}`)
      ?.scrollIntoView({ block: "start", behavior: "smooth" });
  // Line counts appear only for a file with a diff that isn't binary.
  return (
    <nav aria-label="Changed files">
      {files.map(({ path, status, diff }) => (
        <button
          key={path}
          type="button"
          onClick={({ currentTarget }) => show(path, currentTarget)}
          className="flex h-6.5 w-full items-center gap-2 rounded-sm px-2 text-left text-sm hover:bg-fill-ghost-hover"
        >
          <span title={status} className="w-3 text-muted text-xs">
            {gitStatusLetters[status]}
          </span>
          <span className="min-w-0 flex-1 truncate font-mono text-xs">{path}</span>
          {diff && !diff.binary && <DiffStat added={diff.added} removed={diff.removed} />}
        </button>
      ))}
    </nav>
  );
}
