/*
 * Puts an icon and a search input into one frame that looks like a single field. The frame is a
 * `label`, so clicking the icon or the padding focuses the input, and it draws the focus outline
 * that the input itself turns off.
 */
import { Search } from "lucide-react";
import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";
import { Icon } from "./icon.tsx";

/** The quiet field above a list that narrows it; `className` is that of its frame. */
export function SearchField({ className, ...rest }: ComponentProps<"input">) {
  return (
    <label
      className={classNames(
        "flex h-8 min-w-0 items-center gap-2 rounded-md bg-fill-ghost-hover px-2 text-muted",
        "focus-within:outline-2 focus-within:-outline-offset-1 focus-within:outline-focus-ring",
        className,
      )}
    >
      <Icon icon={Search} />
      <input
        type="search"
        autoComplete="off"
        spellCheck={false}
        {...rest}
        className="min-w-0 flex-1 bg-transparent text-primary outline-none placeholder:text-muted [&::-webkit-search-cancel-button]:hidden"
      />
    </label>
  );
}
