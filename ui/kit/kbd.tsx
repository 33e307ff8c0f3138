/*
 * Draws a small bordered key cap around its children; other props go to the `kbd` element, and the
 * caller's classes join the built-in ones.
 */
import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";

/** The cap of a key: "Esc", "↑", "↵". */
export function Kbd({ className, ...rest }: ComponentProps<"kbd">) {
  return (
    <kbd
      {...rest}
      className={classNames(
        "inline-flex h-4.5 min-w-4.5 shrink-0 items-center justify-center rounded-[5px] px-1 font-ui text-xs text-muted",
        "inset-ring inset-ring-[color-mix(in_srgb,currentColor_22%,transparent)]",
        className,
      )}
    />
  );
}
