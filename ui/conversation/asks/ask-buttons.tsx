import { ChevronDown } from "lucide-react";
import type { ReactNode } from "react";
import { isMac } from "../../client/platform.ts";
import { Button, type ButtonProps } from "../../kit/button.tsx";
import { classNames } from "../../kit/class-names.ts";
import { IconButton } from "../../kit/icon-button.tsx";
import { MenuContent, MenuRoot, MenuTrigger } from "../../kit/menu.tsx";

export const modKeyCap = isMac ? "⌘" : "Ctrl";
export const shiftKeyCap = isMac ? "⇧" : "Shift";
export const enterKeyCap = isMac ? "↵" : "Enter";

export interface AskButtonProps extends Omit<ButtonProps, "children"> {
  label: string;
  /** The keys that do the same. */
  caps?: readonly string[];
  primary?: boolean;
}

export function AskButton({ label, caps = [], primary = false, ...rest }: AskButtonProps) {
  return (
    <Button {...rest} variant={primary ? "primary" : "secondary"} aria-label={label}>
      {label}
      <AskKeyCaps caps={caps} />
    </Button>
  );
}

/** In narrow cards the first cap stays longest, where it is one key. */
function AskKeyCaps({ caps }: { caps: readonly string[] }) {
  if (!caps.length) return null;
  return (
    <span aria-hidden className="hidden gap-1 text-xs opacity-60 @xs:inline-flex">
      {caps.map((cap, index) => (
        <kbd
          key={cap}
          className={classNames(
            "font-ui",
            !(index === 0 && /^[0-9A-Z]$/.test(cap)) && "hidden @xl:inline",
          )}
        >
          {cap}
        </kbd>
      ))}
    </span>
  );
}

export interface SplitAskButtonProps {
  main: ReactNode;
  /** The menu's items. */
  menu: ReactNode;
  menuLabel: string;
}

/** A button with other ways to do the same beside it. */
export function SplitAskButton({ main, menu, menuLabel }: SplitAskButtonProps) {
  return (
    <span className="inline-flex [&>button:first-child]:rounded-r-none [&>button:last-child]:rounded-l-none">
      {main}
      <MenuRoot>
        <MenuTrigger
          render={<IconButton variant="secondary" size="md" icon={ChevronDown} label={menuLabel} />}
        />
        <MenuContent align="end">{menu}</MenuContent>
      </MenuRoot>
    </span>
  );
}

/** Refusals at the start, what goes on at the end; one below the other where there is no room. */
export function AskButtonBar({ start, end }: { start: ReactNode; end?: ReactNode }) {
  return (
    <div className="flex flex-wrap items-center justify-between gap-2 narrow:[&_button]:min-h-9">
      <div className="flex flex-wrap gap-2">{start}</div>
      <div className="flex flex-wrap gap-2">{end}</div>
    </div>
  );
}
