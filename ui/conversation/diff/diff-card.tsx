/*
 * Frames a diff and, where a limit is given, shows only its first rows with a button for the rest.
 * Opening it is one way: `isWhole` is never set back, so the card stays open while mounted, even
 * if other rows are passed in.
 */
import type { ChangeRow } from "@velmora/protocol/interactions";
import { type ReactNode, useState } from "react";
import { countLabel } from "../steps/count-words.ts";
import { DiffView } from "./diff-view.tsx";

interface Props {
  readonly rows: readonly ChangeRow[];
  readonly language: string;
  readonly lineNumbers?: boolean;
  /** How many rows are shown before somebody asks for the rest. */
  readonly limit?: number;
  /** A control in the corner. */
  readonly action?: ReactNode;
}

export function DiffCard({ rows, language, lineNumbers = false, limit, action }: Props) {
  const [isWhole, setIsWhole] = useState(false);
  // Without a limit everything is shown from the start.
  const shown = isWhole || limit === undefined ? rows : rows.slice(0, limit);
  // With 30 rows and a limit of 12, 18 are hidden and the button counts those; once the card is
  // whole this is 0 and the button goes away.
  const hidden = rows.length - shown.length;
  return (
    <div className="group/card relative overflow-hidden rounded-lg border border-border bg-surface">
      <DiffView rows={shown} language={language} lineNumbers={lineNumbers} className="py-1.5" />
      {action && (
        <div className="absolute top-1 right-1 opacity-0 transition-opacity group-focus-within/card:opacity-100 group-hover/card:opacity-100 pointer-coarse:opacity-100">
          {action}
        </div>
      )}
      {hidden > 0 && (
        <button
          type="button"
          className="h-8 w-full border-t border-subtle text-sm text-secondary hover:bg-fill-ghost-hover"
          onClick={() => setIsWhole(true)}
        >
          Show {countLabel(hidden, "more line")}
        </button>
      )}
    </div>
  );
}
