/** "1.2M", "830K", in the person's language. */
export const compactNumberFormat = new Intl.NumberFormat(undefined, {
  notation: "compact",
  maximumFractionDigits: 1,
});
