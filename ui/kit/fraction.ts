/** A share of a whole, from 0 to 1; what isn't a number counts as nothing. */
export const clampFraction = (value: number) =>
  Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0;

/** How worrying it is that so much of a limit is used. */
export function fractionTone(value: number): "muted" | "warning" | "danger" {
  const fraction = clampFraction(value);
  if (fraction > 0.9) return "danger";
  return fraction >= 0.75 ? "warning" : "muted";
}

/** What a progress bar tells screen readers. */
export const progressAttributes = (fraction: number) => ({
  role: "progressbar",
  "aria-valuemin": 0,
  "aria-valuemax": 100,
  "aria-valuenow": Math.round(fraction * 100),
});
