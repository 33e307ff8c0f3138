/** What a cap's field shows; an empty one means no cap. */
export function capText(value: number | null, integer: boolean): string {
  if (value === null) return "";
  return integer ? String(value) : value.toFixed(2).replace(/\.00$/, "");
}

/** The cap that was typed, or undefined for what is none. */
export function readCap(text: string, integer: boolean): number | null | undefined {
  if (text.trim() === "") return null;
  const value = Number(text);
  if (!Number.isFinite(value) || (integer && !Number.isInteger(value))) return undefined;
  const cap = integer ? value : Math.round(value * 100) / 100;
  return cap > 0 ? cap : undefined;
}
