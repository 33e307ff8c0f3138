/*
 * Offers the person's conversations as a searchable list of radio rows. The list, the chosen id
 * and the `choose` callback come from the report's `chat`, so the choice lives there and just the
 * search text is kept here. Titles are filtered first and the matches capped afterwards, in the
 * order the list came in.
 */
import { Check, Code, MessageCircle } from "lucide-react";
import { useState } from "react";
import { sessionTitle } from "../../client/session-names.ts";
import { formatRelativeTime } from "../../client/time-format.ts";
import { classNames } from "../../kit/class-names.ts";
import { Icon } from "../../kit/icon.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import type { Report } from "./use-report.ts";

/**
 * Caps the matches, not the list that is searched: a conversation in place 150 can still be found
 * by typing part of its title.
 */
const mostShown = 100;
/**
 * Up to six conversations are listed without a search field; the seventh brings it in.
 */
const fewEnoughToSee = 6;

/** Chooses the conversation that goes with a report. */
export function ReportChatPicker({ chat }: { chat: Report["chat"] }) {
  const [search, setSearch] = useState("");
  const { choices, id: chosen, here, choose } = chat;
  // A missing list means it is still loading, an empty one that there is nothing to choose; the
  // two must stay apart.
  if (!choices) return <p className="text-muted">Loading your conversations…</p>;
  if (choices.length === 0) return <p className="text-muted">You have no conversations yet.</p>;
  // Case and outer spaces don't count, so " Tax " finds "Income tax", and a search of spaces alone
  // keeps the whole list.
  const found = choices.filter((session) =>
    sessionTitle(session).toLowerCase().includes(search.trim().toLowerCase()),
  );
  return (
    <>
      {choices.length > fewEnoughToSee && (
        <TextInput
          aria-label="Find a conversation"
          placeholder="Find a conversation"
          value={search}
          onChange={({ target }) => setSearch(target.value)}
        />
      )}
      {found.length === 0 && <p className="text-muted">No conversation by that name.</p>}
      <div
        role="radiogroup"
        aria-label="Conversation"
        className="flex max-h-44 flex-col overflow-y-auto"
      >
        {found.slice(0, mostShown).map((session) => {
          const isCode = session.mode === "code";
          // Compared with the id in the report, so the tick moves once `choose` has changed it
          // there. The chosen row can be filtered out of sight and still stay chosen.
          const isChosen = session.id === chosen;
          return (
            // biome-ignore lint/a11y/useSemanticElements: a row of its own, with more than a label
            <button
              key={session.id}
              type="button"
              role="radio"
              aria-checked={isChosen}
              onClick={() => choose(session.id)}
              className={classNames(
                "flex min-h-8 shrink-0 items-center gap-2 rounded-md px-2 text-start hover:bg-fill-ghost-hover",
                isChosen && "bg-fill-ghost-selected",
              )}
            >
              <Icon
                icon={isCode ? Code : MessageCircle}
                label={isCode ? "Code session" : "Chat"}
                className="text-muted"
              />
              <span className="min-w-0 flex-1 truncate">{sessionTitle(session)}</span>
              {session.id === here && <span className="text-sm text-muted">open now</span>}
              <span className="text-sm text-muted">{formatRelativeTime(session.updatedAt)}</span>
              {isChosen && <Icon icon={Check} className="text-interactive-text" />}
            </button>
          );
        })}
      </div>
    </>
  );
}
