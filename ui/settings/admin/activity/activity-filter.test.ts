/*
 * Pins down how filter fields become a query: names are trimmed, the last day counts to its final
 * millisecond, and dates that don't exist drop out.
 */
import { expect, test } from "vitest";
import { auditFilterOf, NO_FILTERS } from "./activity-filter.ts";

test("a filter holds what was chosen, with both of its days whole", () => {
  const fields = { kind: "signin", person: " ann ", from: "2026-03-28", to: "2026-03-29" };
  // Where summer time starts on 29 March 2026, that day has 23 hours, so its end is reckoned from
  // the next midnight and not by adding 24 hours.
  expect(auditFilterOf(fields)).toEqual({
    ...{ kind: "signin", user: "ann" },
    from: new Date(2026, 2, 28).getTime(),
    to: new Date(2026, 2, 30).getTime() - 1,
  });
  expect(auditFilterOf({ ...NO_FILTERS, from: "2026-02-30", to: "2026-04-31" })).toEqual({});
});
