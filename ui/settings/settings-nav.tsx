/*
 * Shows a search field above either the grouped list of pages or the matching settings, depending
 * on whether the trimmed query is empty. The query and the highlighted index live here, and the
 * results are computed from the query on each render, so the results component holds no state of
 * its own. Typing, arrow keys and pointer movement change that state. Choosing a page or a result
 * ends in the same function, which tells the caller first and then opens the address.
 */
import { type KeyboardEvent, type Ref, useId, useState } from "react";
import { useOpenSettings } from "../client/settings-address.ts";
import { type SettingsPageInfo, visibleSettingsSections } from "../client/settings-sections.ts";
import { classNames } from "../kit/class-names.ts";
import { Icon } from "../kit/icon.tsx";
import { SearchField } from "../kit/search-field.tsx";
import type { SettingIndexRow } from "./index/setting-index-row.ts";
import { searchSettings } from "./search-settings.ts";
import { SettingsSearchResults } from "./settings-search-results.tsx";

export interface SettingsNavProps {
  current?: string;
  admin: boolean;
  /** Called before a page opens. */
  onOpen?: () => void;
  ref?: Ref<HTMLElement>;
  className?: string;
}

/** The pages of the settings, and a search over every single setting. */
export function SettingsNav({ current, admin, onOpen, ref, className }: SettingsNavProps) {
  const open = useOpenSettings();
  // Names the results container and prefixes the option ids: the option at index 2 is this id
  // followed by "-2". The field's aria-activedescendant relies on the results building their ids
  // in the same way.
  const listId = useId();
  const [query, setQuery] = useState("");
  const [highlighted, setHighlighted] = useState(0);
  const results = searchSettings(query, admin);
  const isSearching = query.trim() !== "";

  // The highlight goes back to the first result with each new text, since an old index could lie
  // past the end of a shorter list.
  const search = (text: string) => {
    setQuery(text);
    setHighlighted(0);
  };
  const openPage = (page: string, row?: string) => {
    onOpen?.();
    open(page, row);
  };
  // Clearing the query first brings the page list back once the result has opened.
  const openResult = ({ page, id }: SettingIndexRow) => {
    search("");
    openPage(page, id);
  };

  const moveOrOpen = (event: KeyboardEvent) => {
    if (event.key === "Escape" && query !== "") {
      // The dialog stays open; the next Escape closes it.
      event.stopPropagation();
      search("");
      return;
    }
    // While an input method is composing, Enter and the arrows belong to its candidates, so they
    // must not move or open anything here.
    if (!isSearching || event.nativeEvent.isComposing) return;
    // Undefined for other keys, which then keep their usual effect in the field.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Wraps at both ends. With 3 results, up from 0 gives (0 - 1 + 3) % 3 = 2, and down from 2
    // gives (2 + 1 + 3) % 3 = 0. Adding the length keeps the remainder from going negative, and
    // the length check avoids a remainder by zero.
    if (step && results.length > 0)
      setHighlighted((highlighted + step + results.length) % results.length);
    const chosen = event.key === "Enter" ? results[highlighted] : undefined;
    if (chosen) openResult(chosen);
    if (step || event.key === "Enter") event.preventDefault();
  };

  return (
    <nav ref={ref} className={classNames("flex min-h-0 flex-col gap-1 overflow-y-auto", className)}>
      <SearchField
        role="combobox"
        aria-expanded={isSearching}
        aria-controls={listId}
        aria-activedescendant={results[highlighted] && `${listId}-${highlighted}`}
        aria-label="Search settings"
        placeholder="Search"
        value={query}
        onChange={(event) => search(event.target.value)}
        onKeyDown={moveOrOpen}
        className="shrink-0"
      />
      <div id={listId} aria-live="polite">
        {isSearching && (
          <SettingsSearchResults
            idPrefix={listId}
            query={query.trim()}
            results={results}
            highlighted={highlighted}
            onHighlight={setHighlighted}
            onOpen={openResult}
          />
        )}
      </div>
      {!isSearching && <PageList admin={admin} current={current} onOpen={openPage} />}
    </nav>
  );
}

interface PageListProps {
  admin: boolean;
  current?: string;
  onOpen: (page: string) => void;
}

function PageList({ admin, current, onOpen }: PageListProps) {
  // Groups come in the order in which their first page appears, and pages keep their order within
  // a group, so the list of sections alone decides the layout.
  const groups = Map.groupBy(visibleSettingsSections(admin), ({ group }) => group);
  return [...groups].map(([group, pages]) => (
    <section key={group} aria-label={group} className="flex flex-col gap-px">
      <h3 className="px-2 pt-2 pb-1 text-xs font-medium text-muted">{group}</h3>
      {pages.map((page) => (
        <PageButton
          key={page.id}
          page={page}
          isCurrent={page.id === current}
          onClick={() => onOpen(page.id)}
        />
      ))}
    </section>
  ));
}

interface PageButtonProps {
  page: SettingsPageInfo;
  isCurrent: boolean;
  onClick: () => void;
}

function PageButton({ page, isCurrent, onClick }: PageButtonProps) {
  return (
    <button
      type="button"
      data-page={page.id}
      aria-current={isCurrent ? "page" : undefined}
      onClick={onClick}
      className={classNames(
        "flex h-8 shrink-0 cursor-default items-center gap-2 rounded-md px-2 text-left text-secondary transition-colors duration-100 hover:bg-fill-ghost-hover hover:text-primary narrow:h-10",
        isCurrent && "bg-fill-ghost-selected text-primary hover:bg-fill-ghost-selected",
      )}
    >
      <Icon icon={page.icon} />
      <span className="truncate">{page.label}</span>
    </button>
  );
}
