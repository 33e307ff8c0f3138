import { Button } from "../../../kit/button.tsx";

/** So many models show at first, and so many more with each step. */
export const MODEL_TABLE_PAGE = 20;

interface ModelTableFooterProps {
  shown: number;
  total: number;
  onChange: (shown: number) => void;
}

/** How much of a long list shows, and the way to the rest. */
export function ModelTableFooter({ shown, total, onChange }: ModelTableFooterProps) {
  if (total <= MODEL_TABLE_PAGE) return null;
  const left = total - shown;
  const next = Math.min(MODEL_TABLE_PAGE, left);
  return (
    <div className="ml-auto flex flex-wrap items-center gap-1 pl-1.5">
      <span className="mr-1 text-sm text-muted tabular-nums">
        {left > 0 ? `Showing ${shown} of ${total}` : `All ${total} shown`}
      </span>
      {left > 0 && (
        <Button size="sm" variant="ghost" onClick={() => onChange(shown + MODEL_TABLE_PAGE)}>
          Show {next} more
        </Button>
      )}
      {left > MODEL_TABLE_PAGE && (
        <Button size="sm" variant="ghost" onClick={() => onChange(total)}>
          Show all
        </Button>
      )}
      {left <= 0 && (
        <Button size="sm" variant="ghost" onClick={() => onChange(MODEL_TABLE_PAGE)}>
          Show fewer
        </Button>
      )}
    </div>
  );
}
