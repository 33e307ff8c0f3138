/*
 * Renders a small label coloured by its tone. Children and other span attributes pass through
 * `rest`.
 */
import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";

export interface BadgeProps extends ComponentProps<"span"> {
  tone?: "neutral" | "accent" | "success" | "warning" | "danger";
}

/**
 * Needs an entry for every member of the `tone` union, or the lookup stops type-checking. The
 * caller's `className` is joined after these classes, not put in their place.
 */
const tones = {
  neutral: "bg-badge-bg text-secondary",
  accent: "bg-interactive-subtle text-interactive-text",
  success: "bg-success-subtle text-success-text",
  warning: "bg-warning-subtle text-warning-text",
  danger: "bg-danger-subtle text-danger-text",
};

export function Badge({ tone = "neutral", className, ...rest }: BadgeProps) {
  return (
    <span
      {...rest}
      className={classNames(
        "inline-flex h-4.5 shrink-0 items-center gap-1 rounded-[5px] px-1.5 text-xs font-medium whitespace-nowrap",
        tones[tone],
        className,
      )}
    />
  );
}
