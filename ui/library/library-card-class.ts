/** A thing of the library that opens when it is pressed. */
export const libraryCardClass =
  "flex min-w-0 flex-col rounded-lg border bg-surface p-4 transition-colors hover:border-strong";
