/*
 * Draws a list of labelled entries with a remove button each, or a line of text when there are
 * none. It keeps no state: a removal is only reported, and the entry goes once the owner passes
 * new items.
 */
import { Button } from "../kit/button.tsx";
import { classNames } from "../kit/class-names.ts";

export interface RemovableListProps {
  /**
   * The id serves as React key and is what onRemove receives, so it must be unique in the list;
   * labels may repeat.
   */
  items: readonly { id: string; label: string }[];
  /**
   * The result is ignored, so a failure has to be handled by the owner.
   */
  onRemove: (id: string) => unknown;
  empty?: string;
  /** Addresses and the like; names of apps aren't. */
  monospace?: boolean;
}

/** Things that were allowed or forbidden, each of which can be taken back. */
export function RemovableList({
  items,
  onRemove,
  empty = "None yet.",
  monospace = true,
}: RemovableListProps) {
  if (items.length === 0) return <p className="text-sm text-muted">{empty}</p>;
  return (
    <ul>
      {items.map(({ id, label }) => (
        <li key={id} className="flex items-center gap-2 border-t border-subtle py-1">
          <span
            title={label}
            className={classNames("min-w-0 flex-1 truncate", monospace && "font-mono text-sm")}
          >
            {label}
          </span>
          <Button
            size="xs"
            variant="ghost"
            aria-label={`Remove ${label}`}
            onClick={() => onRemove(id)}
          >
            Remove
          </Button>
        </li>
      ))}
    </ul>
  );
}
