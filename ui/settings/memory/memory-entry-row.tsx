/*
 * Draws one memory entry as a button with its title, summary and age, which opens the entry when
 * pressed. On narrow screens the summary is hidden and the title takes its room.
 */
import type { MemoryEntry } from "@velmora/protocol/memory";
import { useOpenMemoryEntry } from "../../client/settings-address.ts";
import { formatRelativeTime } from "../../client/time-format.ts";
import { isEmptyEntry } from "./memory-texts.ts";

interface MemoryEntryRowProps {
  /**
   * Given apart from the entry, because a fixed section can be opened before it has one. An entry
   * that exists but is empty reads "Empty" as well, not a time.
   */
  id: string;
  title: string;
  summary: string;
  /** Absent while a fixed section isn't written yet. */
  entry: MemoryEntry | undefined;
}

export function MemoryEntryRow({ id, title, summary, entry }: MemoryEntryRowProps) {
  const open = useOpenMemoryEntry();
  return (
    <button
      type="button"
      onClick={() => open(id)}
      className="framed-row flex w-full items-center gap-4 px-3.5 py-2.5 text-left transition-colors hover:bg-fill-ghost-hover"
    >
      <span className="max-w-1/2 shrink-0 truncate font-name narrow:max-w-none narrow:flex-1">
        {title}
      </span>
      <span className="min-w-0 flex-1 truncate text-muted narrow:hidden">{summary}</span>
      <span className="shrink-0 text-sm text-muted">
        {entry && !isEmptyEntry(entry) ? `Updated ${formatRelativeTime(entry.updatedAt)}` : "Empty"}
      </span>
    </button>
  );
}
