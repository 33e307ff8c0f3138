import type { ChangeRow } from "@velmora/protocol/interactions";
import { useLayoutEffect, useRef } from "react";
import { DiffView } from "./diff-view.tsx";

interface Props {
  readonly rows: readonly ChangeRow[];
  readonly language: string;
}

/** A file with its change, within an element that scrolls, opened where the change begins. */
export function ChangePreviewBody({ rows, language }: Props) {
  const body = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const changed = body.current?.querySelector('[data-kind="remove"], [data-kind="add"]');
    const scroller = body.current?.parentElement;
    if (!changed || !scroller) return;
    // `scrollIntoView` would move the dialog around it too.
    const distance = changed.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
    scroller.scrollTop += distance - scroller.clientHeight / 2;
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
