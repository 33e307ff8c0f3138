/** Text as a tool gave it: small, with a scroll bar of its own when it is long. */
export const rawBlockClass =
  "vm-code-text max-h-80 overflow-auto rounded-md bg-code-background px-3 py-2 wrap-anywhere whitespace-pre-wrap text-secondary";
