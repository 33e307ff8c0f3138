/*
 * Shares one limit, below 48rem, between a one-time check and a hook.
 */
import { useMediaQuery } from "./use-media-query.ts";

const query = "(width < 48rem)";

export const isNarrow = () => matchMedia(query).matches;
export const useIsNarrow = () => useMediaQuery(query);
