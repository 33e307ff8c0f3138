import { failureAs } from "../error-wrappers.ts";
import type { HandlerFamily } from "../handler-family.ts";

export const searchHandlers: HandlerFamily = ({ search }) => ({
  "search.status": () => search.status(),
  "search.test": (_input, { signal }) =>
    failureAs("search_failed", "The search failed.", async () => {
      const { engine, ms, results } = await search.test(signal);
      return { engine, ms, results: results.map(({ title, url }) => ({ title, url })) };
    }),
});
