/*
 * Finds actions and conversations for one search text and runs the one that is chosen. Actions are
 * filtered here by label, while chats and tasks come from the session queries with a deferred copy
 * of the text; cmdk's own filter is off, so it doesn't sift the results again. Both lists feed one
 * order of ids, from which the selected row is worked out on each render. Choosing a row closes
 * the palette first and then runs its action.
 */
import { useNavigate } from "@tanstack/react-router";
import { Command } from "cmdk";
import { MessageSquare, Search } from "lucide-react";
import { useDeferredValue, useState } from "react";
import { useIsUnifiedChat } from "../../client/app-info.ts";
import { sessionTitle } from "../../client/session-names.ts";
import { useSessions } from "../../client/session-queries.ts";
import { formatRelativeTime } from "../../client/time-format.ts";
import { Icon } from "../../kit/icon.tsx";
import { Kbd } from "../../kit/kbd.tsx";
import { sortSessions } from "../../session-list/sort-sessions.ts";
import { PaletteGroup } from "./palette-group.tsx";
import { PaletteItem } from "./palette-item.tsx";
import { usePaletteActions } from "./use-palette-actions.ts";

export interface PaletteSearchProps {
  /**
   * `toChat` is true when a conversation was chosen, so the focus can go to its message field
   * instead of back to where it was.
   */
  close: (toChat: boolean) => void;
  join: () => void;
  decide: () => void;
}

/** Mounted with each opening, so it always starts empty. */
export function PaletteSearch({ close, join, decide }: PaletteSearchProps) {
  const [query, setQuery] = useState("");
  // Spaces around the text don't count, and spaces alone show the same as an empty field: all
  // actions and the recent chats.
  const search = query.trim();
  const navigate = useNavigate();
  // Every label contains the empty string, so no special case is needed before the first key. Both
  // sides are lowercased, so "NEW" finds "New".
  const actions = usePaletteActions({ join, decide }).filter(({ label }) =>
    label.toLowerCase().includes(search.toLowerCase()),
  );
  // Actions follow each key at once: whoever types fast and presses Enter means what they typed.
  const chats = useFoundChats(useDeferredValue(search));
  // Chats are found a moment after the last key, and Enter must open the first of them all the same.
  const [picked, setPicked] = useState("");
  // Must keep the order of the groups on screen, or the first id wouldn't be the top row.
  const found = [...actions, ...chats].map(({ id }) => id);
  // The pick holds only while its row is still listed. If the second row is picked and the next
  // key removes it, the selection falls to the first row; with nothing found it is empty. Working
  // this out instead of storing it means no render points at a missing row.
  const selected = found.includes(picked) ? picked : (found[0] ?? "");
  // Returns the handler for a row rather than running anything. Actions leave `toChat` out, so
  // only chats send the focus to the message field.
  const choose =
    (run: () => void, toChat = false) =>
    () => {
      // Closing comes first, so an action that opens a dialog does so after the palette has been
      // told to go.
      close(toChat);
      run();
    };
  return (
    <Command
      shouldFilter={false}
      loop
      label="Search"
      value={selected}
      onValueChange={setPicked}
      className="flex h-full flex-col"
    >
      <div className="flex h-12 shrink-0 items-center gap-2.5 border-b border-subtle px-4.5">
        <Icon icon={Search} className="text-muted" />
        <Command.Input
          autoFocus
          value={query}
          onValueChange={setQuery}
          placeholder="Search chats and actions"
          className="min-w-0 flex-1 bg-transparent text-md outline-none placeholder:text-muted"
        />
      </div>
      <Command.List className="min-h-0 flex-1 overflow-y-auto overscroll-contain px-2 pb-2">
        <Command.Empty className="px-2.5 py-8 text-center text-muted">
          No chats match “{search}”.
        </Command.Empty>
        {actions.length > 0 && (
          <PaletteGroup heading="Actions">
            {actions.map(({ id, label, icon, run }) => (
              <PaletteItem key={id} value={id} icon={icon} onSelect={choose(run)}>
                {label}
              </PaletteItem>
            ))}
          </PaletteGroup>
        )}
        {chats.length > 0 && (
          <PaletteGroup heading={search ? "Chats" : "Recent chats"}>
            {chats.map((session) => (
              <PaletteItem
                key={session.id}
                value={session.id}
                icon={MessageSquare}
                hint={formatRelativeTime(session.updatedAt)}
                onSelect={choose(
                  () =>
                    void navigate({
                      to: "/chat/$sessionId",
                      params: { sessionId: session.id } as never,
                    }),
                  true,
                )}
              >
                {sessionTitle(session)}
              </PaletteItem>
            ))}
          </PaletteGroup>
        )}
      </Command.List>
      <footer className="flex h-10 shrink-0 items-center gap-4 border-t border-subtle px-4.5 text-sm text-muted narrow:hidden">
        <span>
          <Kbd>↑</Kbd> <Kbd>↓</Kbd> Navigate
        </span>
        <span>
          <Kbd>↵</Kbd> Open
        </span>
        <span>
          <Kbd>Esc</Kbd> Close
        </span>
      </footer>
    </Command>
  );
}

/** The server looks into the conversations' texts; tasks are found where they live among the chats. */
function useFoundChats(search: string) {
  const isUnified = useIsUnifiedChat();
  // Without a search the key is left out altogether instead of being sent as an empty text.
  const query = search ? { query: search } : {};
  const { data: chats = [] } = useSessions({ mode: "chat", ...query });
  // Hooks can't be called conditionally, so the query for tasks is switched off through its
  // options instead.
  const { data: tasks = [] } = useSessions({ mode: "work", ...query }, { enabled: isUnified });
  // The check on `isUnified` keeps tasks out whatever the disabled query still holds. Sorting
  // comes before cutting, so the limit applies to both kinds together: 15 chats and 10 tasks that
  // match give the first 20 of the merged order, not 20 of each. Without a search, 8 are enough
  // for the recent ones.
  return sortSessions([...chats, ...(isUnified ? tasks : [])], "activity").slice(
    0,
    search ? 20 : 8,
  );
}
