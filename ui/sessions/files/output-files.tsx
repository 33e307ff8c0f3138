/*
 * Draws the files that a task made, either as a section of cards or as single rows for a list that
 * the caller lays out. Both take their icon and action label from the file's name, and both share
 * the name and place lines. A click only hands the file to onOpen; the label tells what to expect,
 * and carrying it out is left to the caller.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { WorkspaceFileName } from "../../client/workspace-files.ts";
import { Icon } from "../../kit/icon.tsx";
import { IconTile } from "../../kit/icon-tile.tsx";
import { outputFileAction, outputFileActionLabels } from "./output-file-action.ts";
import { outputFileIcon } from "./output-file-icon.ts";

interface OutputFileProps {
  file: WorkspaceFileName;
  folder: WorkspaceSummary;
  onOpen: (file: WorkspaceFileName) => void;
}

export interface OutputFilesProps extends Omit<OutputFileProps, "file"> {
  /**
   * Paths serve as React keys, so no path may occur twice.
   */
  files: readonly WorkspaceFileName[];
}

/** What a turn made, under its reply. */
export function OutputFiles({ files, ...rest }: OutputFilesProps) {
  return (
    <section aria-label="Files from this task" className="flex flex-col gap-2 font-ui text-base">
      {files.map((file) => (
        <OutputFileCard key={file.path} file={file} {...rest} />
      ))}
    </section>
  );
}

function OutputFileCard({ file, folder, onOpen }: OutputFileProps) {
  const action = outputFileActionLabels[outputFileAction(folder, file.name)];
  return (
    <button
      type="button"
      onClick={() => onOpen(file)}
      className="flex w-full max-w-md items-center gap-3 rounded-lg border bg-surface p-2.5 text-left hover:bg-fill-ghost-hover"
    >
      <span className="grid size-10 shrink-0 place-items-center rounded-md bg-background-sunken text-secondary">
        <Icon icon={outputFileIcon(file.name)} size="md" />
      </span>
      <FileName file={file} folder={folder} />
      <span className="pr-1.5 text-secondary">{action}</span>
    </button>
  );
}

/** One of a list's files, on a row of its own. */
export function OutputFileRow({ file, folder, onOpen }: OutputFileProps) {
  const action = outputFileActionLabels[outputFileAction(folder, file.name)];
  return (
    <button
      type="button"
      title={`${file.path} · ${action}`}
      onClick={() => onOpen(file)}
      className="-mx-2 flex items-center gap-2.5 rounded-md px-2 py-1.5 text-left hover:bg-fill-ghost-hover"
    >
      <IconTile icon={outputFileIcon(file.name)} className="size-7" />
      <FileName file={file} folder={folder} />
    </button>
  );
}

function FileName({ file, folder }: Omit<OutputFileProps, "onOpen">) {
  const place = placeOf(file, folder);
  return (
    <span className="min-w-0 flex-1">
      <span className="block truncate font-name">{file.name}</span>
      {place && <span className="block truncate text-muted text-sm">{place}</span>}
    </span>
  );
}

/**
 * The second line under the name. An empty string means no line at all, which happens for a file
 * at the top of a scratch folder.
 */
function placeOf({ path }: WorkspaceFileName, { scratch, name }: WorkspaceSummary): string {
  // For "out/table.csv" the last slash is at 3, which gives "out". For "notes.md" the index is -1,
  // and the max turns it into 0; a bare -1 would cut off the last letter and give "notes.m".
  const inside = path.slice(0, Math.max(0, path.lastIndexOf("/")));
  if (scratch) return inside && `in ${inside}`;
  // Dropping empty parts avoids a trailing slash: folder "bread" with "out" gives "in bread/out",
  // and with nothing inside just "in bread".
  return `in ${[name, inside].filter(Boolean).join("/")}`;
}
