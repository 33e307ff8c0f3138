import { useState } from "react";
import { useDebouncedValue } from "../../../client/use-debounced-value.ts";
import { type ActivityFields, auditFilterOf, NO_FILTERS } from "./activity-filter.ts";

/** What to look for. A name is looked for once the typing pauses, all else at once. */
export function useActivityFilters() {
  const [fields, setFields] = useState(NO_FILTERS);
  const typed = useDebouncedValue(fields.person, 300);
  // An emptied field needs no pause, as when all filters are cleared.
  const person = fields.person && typed;
  const filter = auditFilterOf({ ...fields, person });
  return {
    fields,
    filter,
    active: Object.keys(filter).length > 0 || fields.person !== "",
    change: (changes: Partial<ActivityFields>) => setFields({ ...fields, ...changes }),
    clear: () => setFields(NO_FILTERS),
  };
}

export type ActivityFiltering = ReturnType<typeof useActivityFilters>;
