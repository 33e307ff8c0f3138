/*
 * Searches the text of the folder's files for a query and lists the matches under the file they
 * came from. The grep hook supplies one flat list, which is grouped by path for display. Clicking
 * a file's row opens the file, and clicking a match opens it at that line through the Files
 * context.
 */
import { useWorkspaceGrep } from "../../client/workspace-queries.ts";
import { Icon } from "../../kit/icon.tsx";
import { PaneError, PaneLoading } from "../pane-note.tsx";
import { fileIcon } from "./file-icon.ts";
import { FileRow } from "./file-row.tsx";
import { useFiles } from "./files-context.ts";

export function FileContentResults({ query }: { query: string }) {
  const { folder, open } = useFiles();
  const { data, error, isFetching } = useWorkspaceGrep(folder.id, query);
  // Tested before data, so an error replaces any matches that are still at hand.
  if (error) return <PaneError error={error} />;
  if (!data) return <PaneLoading label="Searching in files" />;
  // An empty list isn't final while a fetch is running, so isFetching decides between "Searching…"
  // and the statement that nothing was found.
  if (data.matches.length === 0) {
    return (
      <p className="px-3 py-2 text-muted">
        {isFetching ? "Searching…" : `No files contain “${query}”.`}
      </p>
    );
  }
  // Groups keep the order in which their paths first appear: matches in a, b, a give a with 2 and
  // then b with 1.
  const byPath = Map.groupBy(data.matches, ({ path }) => path);
  return (
    <section aria-label="Search results">
      {[...byPath].map(([path, matches]) => (
        <div key={path} className="mb-1">
          <FileRow path={path} onClick={() => open(path)}>
            <Icon icon={fileIcon(path)} className="text-muted" />
            <span className="min-w-0 flex-1 truncate">{path}</span>
            <span className="text-muted text-xs">{matches.length}</span>
          </FileRow>
          {matches.map(({ line, text }) => (
            <button
              key={line}
              type="button"
              onClick={() => open(path, line)}
              className="flex w-full gap-2 rounded-sm py-0.5 pr-2 pl-6 text-left font-mono text-xs hover:bg-fill-ghost-hover"
            >
              <span className="w-8 shrink-0 text-right text-muted tabular-nums">{line}</span>
              <span className="truncate">{text.trim()}</span>
            </button>
          ))}
        </div>
      ))}
      {data.truncated && (
        <p className="px-3 py-2 text-muted text-sm">
          Only the first matches are shown; search for something longer.
        </p>
      )}
    </section>
  );
}
