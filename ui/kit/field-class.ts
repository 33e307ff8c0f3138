/** The look of everything that text is typed into or a form's value is chosen from. */
export const fieldClass = [
  "rounded-md bg-fill-field px-2.5 text-base text-primary inset-ring inset-ring-fill-field-ring",
  "transition-[box-shadow] duration-100 placeholder:text-muted",
  "focus-visible:outline-2 focus-visible:outline-offset-0 focus-visible:outline-focus-glow focus-visible:inset-ring-focus-ring",
  "aria-invalid:inset-ring-danger data-invalid:inset-ring-danger",
  "disabled:cursor-not-allowed disabled:opacity-40 data-disabled:cursor-not-allowed data-disabled:opacity-40",
];
