import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";

/** A button that reads like a link, for a small step within a line of text. */
export function TextButton({ className, ...rest }: ComponentProps<"button">) {
  return (
    <button
      type="button"
      {...rest}
      className={classNames(
        "rounded-xs text-interactive-text underline-offset-2 hover:underline disabled:pointer-events-none disabled:opacity-40",
        className,
      )}
    />
  );
}
