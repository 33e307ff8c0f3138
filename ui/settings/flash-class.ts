/** A setting that was looked for lights up; the light fades once `data-flash` is gone. */
export const flashClass = [
  "transition-[background-color,box-shadow] duration-1200 ease-out",
  "data-flash:bg-interactive-subtle data-flash:transition-none",
];
