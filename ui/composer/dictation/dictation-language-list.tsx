/*
 * Shows a search field above a radio group of dictation languages. The typed text is local state
 * and filters the list on each render, while the selected code comes in from the parent and a pick
 * goes straight out through `onLanguage`. A line of text takes the place of the list when nothing
 * matches.
 */
import { DICTATION_LANGUAGES } from "@velmora/protocol/dictation";
import { useState } from "react";
import { MenuRadioGroup, MenuRadioItem } from "../../kit/menu.tsx";
import { SearchField } from "../../kit/search-field.tsx";

export interface DictationLanguageListProps {
  language: string;
  onLanguage: (code: string) => void;
}

/** The keys that lead out of the field; all others are typed into it. */
const menuKeys = ["Escape", "Tab", "ArrowDown", "ArrowUp"];

/** All spoken languages, found by their English name, their own or their code. */
export function DictationLanguageList({ language, onLanguage }: DictationLanguageListProps) {
  const [search, setSearch] = useState("");
  const query = search.trim().toLowerCase();
  // A code has to match in full, a name only in part: `en` finds that code, but also a name such
  // as French. An empty query is part of every name, so the whole list shows before anything is
  // typed.
  const found = DICTATION_LANGUAGES.filter(
    ({ code, label, native }) =>
      code === query || [label, native].some((name) => name.toLowerCase().includes(query)),
  );
  const offersAuto = "auto".includes(query);
  return (
    <>
      <SearchField
        autoFocus
        aria-label="Search languages"
        placeholder="Search languages"
        value={search}
        onChange={({ target }) => setSearch(target.value)}
        onKeyDown={(event) => {
          // A typed letter stays in the field instead of bubbling up to key handling around it.
          if (!menuKeys.includes(event.key)) event.stopPropagation();
        }}
        className="mb-1"
      />
      <div className="max-h-72 overflow-y-auto">
        <MenuRadioGroup value={language} onValueChange={onLanguage}>
          {offersAuto && <MenuRadioItem value="auto">Auto</MenuRadioItem>}
          {found.map(({ code, label }) => (
            <MenuRadioItem key={code} value={code}>
              {label}
            </MenuRadioItem>
          ))}
        </MenuRadioGroup>
        {found.length === 0 && !offersAuto && (
          <p className="px-2.5 py-1.5 text-muted">No language by that name.</p>
        )}
      </div>
    </>
  );
}
