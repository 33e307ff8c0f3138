/** Readers for GGUF metadata: what isn't exactly what it should be counts as unknown. */

export function asCount(value: unknown): number | undefined {
  return asCountOrZero(value) || undefined;
}

export function asCountOrZero(value: unknown): number | undefined {
  return Number.isSafeInteger(value) && Number(value) >= 0 ? Number(value) : undefined;
}

export function asFlag(value: unknown): boolean | undefined {
  return typeof value === "boolean" ? value : undefined;
}

/** A list with one readable entry for each of the model's layers. */
export function perLayer<Entry>(
  value: unknown,
  layers: number,
  read: (entry: unknown) => Entry | undefined,
): Entry[] | undefined {
  if (!Array.isArray(value) || value.length !== layers) return undefined;
  const entries = value.map(read).filter((entry) => entry !== undefined);
  return entries.length === layers ? entries : undefined;
}
