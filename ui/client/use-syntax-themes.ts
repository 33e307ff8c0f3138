import { useMemo } from "react";
import { useRootAttribute } from "./root-attribute.ts";

/** The ids of the syntax themes in force, one for each theme of the window. */
export interface SyntaxThemes {
  readonly light: string;
  readonly dark: string;
}

export function useSyntaxThemes(): SyntaxThemes {
  const light = useRootAttribute("data-syntax-light") ?? "velmora-light";
  const dark = useRootAttribute("data-syntax-dark") ?? "velmora-dark";
  return useMemo(() => ({ light, dark }), [light, dark]);
}
