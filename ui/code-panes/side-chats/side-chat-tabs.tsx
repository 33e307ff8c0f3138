/*
 * Lists the side chats as a row of tabs, each with its own close button, and ends with a button
 * that starts another. Which tab is marked comes from `shown` in the shared side chat state, so a
 * click only reports the id and the mark follows from the next render.
 */
import { Plus, X } from "lucide-react";
import { classNames } from "../../kit/class-names.ts";
import { IconButton } from "../../kit/icon-button.tsx";
import type { SideChats } from "./use-side-chats.ts";

export interface SideChatTabsProps {
  sideChats: SideChats;
  /** The last one is gone, and with it the reason to stay open. */
  onEmpty: () => void;
}

export function SideChatTabs({ sideChats, onEmpty }: SideChatTabsProps) {
  const { chats, shown, show, start, close } = sideChats;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset groups fields
    <div role="group" aria-label="Side chats" className="flex min-w-0 flex-1 items-center gap-1">
      <div className="flex min-w-0 gap-1 overflow-x-auto [scrollbar-width:none]">
        {chats.map(({ id, title }) => {
          // An empty title would leave the tab and its close label without a name.
          const name = title || "Side chat";
          const isShown = id === shown?.id;
          return (
            <div
              key={id}
              ref={isShown ? intoView : undefined}
              className={classNames(
                "flex h-7 min-w-24 max-w-48 items-center rounded-md pr-0.5 text-secondary text-sm hover:bg-fill-ghost-hover",
                isShown && "bg-fill-ghost-selected text-primary",
              )}
            >
              <button
                type="button"
                title={name}
                aria-current={isShown || undefined}
                onClick={() => show(id)}
                className="h-full min-w-0 flex-1 truncate rounded-md pr-0.5 pl-2.5 text-left font-medium"
              >
                {name}
              </button>
              <IconButton
                size="xs"
                icon={X}
                label={`Close ${name}`}
                tooltip="none"
                onClick={() => {
                  close(id);
                  // `chats` is still the list of this render, with the closed one in it, so a
                  // length of 1 means that none is left.
                  if (chats.length === 1) onEmpty();
                }}
              />
            </div>
          );
        })}
      </div>
      <IconButton size="xs" icon={Plus} label="New side chat" onClick={() => start()} />
    </div>
  );
}

/**
 * Defined outside the component so that its identity stays the same: React then calls it when a
 * tab becomes the shown one, not on every render. It gets null when the tab loses the ref.
 */
const intoView = (tab: HTMLElement | null) =>
  tab?.scrollIntoView({ block: "nearest", inline: "nearest" });
