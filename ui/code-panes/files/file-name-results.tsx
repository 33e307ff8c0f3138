/*
 * Lists the files whose names match a query, using the find hook for the current folder. Each row
 * shows the file's name first and its directory after it, marks the active file and opens its path
 * on click.
 */
import { useFindFiles } from "../../client/workspace-queries.ts";
import { Icon } from "../../kit/icon.tsx";
import { PaneError, PaneLoading } from "../pane-note.tsx";
import { fileIcon } from "./file-icon.ts";
import { FileRow } from "./file-row.tsx";
import { useFiles } from "./files-context.ts";

export function FileNameResults({ query }: { query: string }) {
  const { folder, active, open } = useFiles();
  const { data, error } = useFindFiles(folder.id, query);
  if (error) return <PaneError error={error} />;
  if (!data) return <PaneLoading label="Finding files" />;
  if (data.length === 0)
    return <p className="px-3 py-2 text-muted">No file names match “{query}”.</p>;
  return (
    <ul aria-label="Matching files">
      {data.map((path) => {
        // For "src/a.ts" cut is 4, giving "a.ts" and "src/". Without a slash lastIndexOf returns
        // -1, so cut is 0 and the directory part is empty.
        const cut = path.lastIndexOf("/") + 1;
        return (
          <li key={path}>
            <FileRow path={path} current={path === active} onClick={() => open(path)}>
              <Icon icon={fileIcon(path.slice(cut))} className="text-muted" />
              <span className="truncate">{path.slice(cut)}</span>
              <span className="min-w-0 truncate text-muted text-xs">{path.slice(0, cut)}</span>
            </FileRow>
          </li>
        );
      })}
    </ul>
  );
}
