import { rootAttribute, useRootAttribute } from "./root-attribute.ts";
import { useMediaQuery } from "./use-media-query.ts";

const systemQuery = "(prefers-reduced-motion: reduce)";

/** Whether the person, or their system, asks for as little motion as possible. */
export function prefersReducedMotion(): boolean {
  return rootAttribute("data-motion") === "reduced" || matchMedia(systemQuery).matches;
}

export function useReducedMotion(): boolean {
  const asked = useRootAttribute("data-motion") === "reduced";
  const system = useMediaQuery(systemQuery);
  return asked || system;
}
