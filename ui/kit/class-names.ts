import { type ClassValue, clsx } from "clsx";
import { extendTailwindMerge } from "tailwind-merge";

const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: ["xs", "sm", "base", "md", "lg", "title"],
      "font-weight": ["name"],
      shadow: ["raised", "composer", "popover"],
    },
  },
});

/** Joins class names; of two that set the same thing, the later one counts, so callers can refine. */
export const classNames = (...classes: ClassValue[]) => merge(clsx(classes));
