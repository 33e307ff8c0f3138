/** The frame around the rows of an open run of steps. */
export const stepListClass =
  "mt-2 divide-y divide-border-subtle overflow-hidden rounded-lg border border-border bg-surface text-base text-secondary";
