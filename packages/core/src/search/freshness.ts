import type { SearchInput } from "../agent/tool-services.ts";

/** How old results may be. */
export const FRESHNESS_DAYS: Readonly<Record<NonNullable<SearchInput["freshness"]>, number>> = {
  day: 1,
  week: 7,
  month: 31,
  year: 366,
};
