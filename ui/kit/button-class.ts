import type { ClassValue } from "clsx";
import { classNames } from "./class-names.ts";

export interface ButtonLook {
  variant?: "primary" | "secondary" | "ghost" | "danger" | "brand";
  size?: "xs" | "sm" | "md" | "lg";
  /** A square button of the same size. */
  iconOnly?: boolean;
  /** Lies over content: secondary and ghost buttons get a surface and a shadow of their own. */
  floating?: boolean;
}

const base = [
  "relative inline-flex shrink-0 cursor-default items-center justify-center gap-1.5 select-none",
  "rounded-md text-base font-medium whitespace-nowrap",
  "transition-[background-color,color,box-shadow,scale] duration-100 active:scale-99",
  "disabled:pointer-events-none disabled:opacity-40",
  "aria-disabled:not-aria-busy:opacity-40 aria-disabled:active:scale-100",
  // While it loads, the label keeps its room (and its name for screen readers) but isn't seen.
  "aria-busy:[&>:not([data-spinner])]:opacity-0",
];

const variants = {
  primary:
    "bg-fill-primary text-on-primary hover:bg-fill-primary-hover aria-busy:text-transparent [&>[data-spinner]]:text-on-primary",
  secondary:
    "bg-fill-secondary text-primary inset-ring inset-ring-fill-secondary-ring hover:bg-fill-secondary-hover data-popup-open:bg-fill-secondary-hover aria-pressed:bg-fill-secondary-hover aria-busy:text-transparent [&>[data-spinner]]:text-primary",
  ghost:
    "text-secondary hover:bg-fill-ghost-hover hover:text-primary data-popup-open:bg-fill-ghost-hover data-popup-open:text-primary aria-pressed:bg-fill-ghost-selected aria-pressed:text-primary aria-busy:text-transparent [&>[data-spinner]]:text-secondary",
  danger:
    "bg-danger text-[white] hover:bg-danger-hover aria-busy:text-transparent [&>[data-spinner]]:text-[white]",
  brand:
    "bg-accent text-on-accent hover:bg-accent-hover aria-busy:text-transparent [&>[data-spinner]]:text-on-accent",
};

const floatingVariants = {
  primary: "",
  secondary: "shadow-popover",
  ghost:
    "bg-surface-popover shadow-popover hover:bg-surface-popover hover:bg-linear-to-b hover:from-fill-ghost-hover hover:to-fill-ghost-hover data-popup-open:bg-surface-popover aria-pressed:bg-surface-popover aria-pressed:bg-linear-to-b aria-pressed:from-fill-ghost-selected aria-pressed:to-fill-ghost-selected",
  danger: "",
  brand: "",
};

const sizes = {
  xs: "h-6 gap-1 rounded-sm px-2 text-sm",
  sm: "h-7 px-2.5 text-sm",
  md: "h-8 px-3",
  lg: "h-9 px-4 text-md",
};

const squares = { xs: "size-6 rounded-sm", sm: "size-7", md: "size-8", lg: "size-9" };

/** The look of a button, also for links that should look like one. */
export function buttonClass(look: ButtonLook, ...more: ClassValue[]): string {
  const { variant = "secondary", size = "md", iconOnly = false, floating = false } = look;
  return classNames(
    base,
    variants[variant],
    floating && floatingVariants[variant],
    iconOnly ? [squares[size], "p-0"] : sizes[size],
    more,
  );
}
