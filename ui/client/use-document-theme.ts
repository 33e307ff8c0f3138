import { useRootAttribute } from "./root-attribute.ts";

/** The theme that the window shows right now. */
export function useDocumentTheme(): "light" | "dark" {
  return useRootAttribute("data-theme") === "dark" ? "dark" : "light";
}
