/*
 * Reads a file and shows it as rendered markdown or as highlighted, numbered lines, with notices
 * for errors, loading, binary content and truncation. A requested line matters only in the text
 * form: FileText scrolls to it after rendering, and the markdown branch ignores it.
 */
import { useEffect, useRef } from "react";
import { formatBytes } from "../../client/format-bytes.ts";
import { useWorkspaceFile } from "../../client/workspace-queries.ts";
import { ProseMarkdown } from "../../conversation/markdown/prose-markdown.tsx";
import { HighlightedLines } from "../../kit/code/highlighted-lines.tsx";
import { useHighlightedLines } from "../../kit/code/use-highlighted-lines.ts";
import { PaneError, PaneLoading } from "../pane-note.tsx";

export interface FileViewProps {
  workspaceId: string;
  path: string;
  /** Renders the text instead of showing it as it is written. */
  markdown?: boolean;
  /** Scrolls to it. */
  line?: number | undefined;
}

/** A file's content, to read. */
export function FileView({ workspaceId, path, markdown = false, line }: FileViewProps) {
  const { data, error } = useWorkspaceFile(workspaceId, path);
  if (error) return <PaneError error={error} />;
  if (!data) return <PaneLoading label="Loading file" />;
  // Null content stands for a binary file; everything below relies on a string.
  if (data.content === null) {
    return <p className="p-4 text-muted">Binary file ({formatBytes(data.size)}), not shown.</p>;
  }
  return (
    <>
      {markdown ? (
        <div className="p-4">
          <ProseMarkdown text={data.content} streaming={false} verbatim />
        </div>
      ) : (
        <FileText text={data.content} path={path} line={line} />
      )}
      {data.truncated && (
        <p className="border-t border-subtle px-4 py-2 text-muted text-sm">
          Only the beginning of this file is shown.
        </p>
      )}
    </>
  );
}

function FileText({ text, path, line }: { text: string; path: string; line: number | undefined }) {
  const scroller = useRef<HTMLDivElement>(null);
  // The part after the last dot serves as the language hint: "a.test.ts" gives "ts". Without a dot
  // the whole path is passed.
  const lines = useHighlightedLines(text, path.split(".").at(-1) ?? "", true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has other lines
  useEffect(() => {
    const block = scroller.current;
    const code = block?.querySelector("pre");
    if (!block || !code || line === undefined) return;
    // A computed line height can be the word "normal", which parses to NaN; 20 pixels then stand
    // in.
    const height = Number.parseFloat(getComputedStyle(code).lineHeight) || 20;
    block.scrollTop = Math.max(0, (line - 1) * height - block.clientHeight / 3);
    // Without preventScroll, focusing could move the view away from the position just set.
    code.focus({ preventScroll: true });
  }, [line, text]);
  return (
    <div ref={scroller} className="vm-code min-h-0 flex-1 overflow-auto pt-2">
      <HighlightedLines lines={lines} lineNumbers className="w-max min-w-full overflow-x-visible" />
    </div>
  );
}
