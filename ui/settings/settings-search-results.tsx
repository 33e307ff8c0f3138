/*
 * Lists the matching settings as options of a listbox, each with the label of its page, or says
 * that nothing matches. The highlight is owned by the parent: pointer movement and clicks are
 * reported up, and the new index comes back as a prop.
 */
import { useEffect, useRef } from "react";
import { classNames } from "../kit/class-names.ts";
import type { SettingIndexRow } from "./index/setting-index-row.ts";
import { settingsPageLabel } from "./search-settings.ts";

export interface SettingsSearchResultsProps {
  /**
   * Must equal the prefix that the search field uses for its active descendant, or screen readers
   * lose track of the highlighted option.
   */
  idPrefix: string;
  query: string;
  results: readonly SettingIndexRow[];
  highlighted: number;
  /**
   * Reported on movement, not on entry, so rows that scroll beneath a resting pointer don't take
   * the highlight from the arrow keys.
   */
  onHighlight: (index: number) => void;
  onOpen: (row: SettingIndexRow) => void;
}

/** The search field keeps the focus; the highlight moves through the results. */
export function SettingsSearchResults({
  idPrefix,
  query,
  results,
  highlighted,
  onHighlight,
  onOpen,
}: SettingsSearchResultsProps) {
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // The options are the list's only children, so a result's index is also its child index.
    // "nearest" leaves the list still when the option is already in view. Without results there is
    // no list, and nothing happens.
    list.current?.children[highlighted]?.scrollIntoView({ block: "nearest" });
  }, [highlighted]);

  if (results.length === 0)
    return <p className="px-2 py-2 text-muted">{`No settings match “${query}”.`}</p>;
  return (
    <div ref={list} role="listbox" aria-label="Settings" className="flex flex-col gap-px pt-1">
      {results.map((row, index) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the search field has the keys
        // biome-ignore lint/a11y/useFocusableInteractive: the search field keeps the focus
        <div
          key={row.id}
          id={`${idPrefix}-${index}`}
          role="option"
          aria-selected={index === highlighted}
          onPointerMove={() => onHighlight(index)}
          onClick={() => onOpen(row)}
          className={classNames(
            "cursor-default rounded-md px-2 py-1.5",
            index === highlighted && "bg-fill-ghost-selected",
          )}
        >
          <span className="block truncate">{row.label}</span>
          <span className="block truncate text-sm text-muted">{settingsPageLabel(row.page)}</span>
        </div>
      ))}
    </div>
  );
}
