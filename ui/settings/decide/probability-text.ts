import { clampFraction } from "../../kit/fraction.ts";

/** As a percentage. Only what is certain reads "0%" or "100%". */
export function probabilityText(value: number): string {
  const probability = clampFraction(value);
  if (probability > 0 && probability < 0.005) return "<1%";
  if (probability < 1 && probability > 0.995) return ">99%";
  return `${Math.round(probability * 100)}%`;
}
