import { ChevronRight } from "lucide-react";
import { classNames } from "./class-names.ts";
import { Icon } from "./icon.tsx";

/** Tells whether the section behind a button is open. */
export function DisclosureChevron({ open, className }: { open: boolean; className?: string }) {
  return (
    <Icon
      icon={ChevronRight}
      className={classNames(
        "size-3.5 text-muted transition-transform",
        open && "rotate-90",
        className,
      )}
    />
  );
}
