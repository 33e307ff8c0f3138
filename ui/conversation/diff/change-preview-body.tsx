import type { ChangeRow } from "@velmora/protocol/interactions";
import { useLayoutEffect, useRef } from "react";
import { DiffView } from "./diff-view.tsx";

interface Props {
  readonly rows: readonly ChangeRow[];
  readonly language: string;
}

/** A file with its change, opened where the change begins. */
export function ChangePreviewBody({ rows, language }: Props) {
  const body = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const changed = body.current?.querySelector('[data-kind="remove"], [data-kind="add"]');
    changed?.scrollIntoView({ block: "center" });
  }, []);
  return (
    <div ref={body} className="w-max min-w-full py-2">
      <DiffView
        rows={rows}
        language={language}
        lineNumbers={rows.some(({ line }) => line !== undefined)}
        className="overflow-x-visible"
      />
    </div>
  );
}
