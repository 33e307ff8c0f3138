export const toBase64Url = (bytes: Uint8Array): string => Buffer.from(bytes).toString("base64url");

/** Null unless the text is exactly what `toBase64Url` makes of some bytes. */
export function fromBase64Url(text: string): Uint8Array | null {
  // Buffer skips what it can't read, so only writing the bytes again shows whether all was read.
  const bytes = new Uint8Array(Buffer.from(text, "base64url"));
  return toBase64Url(bytes) === text ? bytes : null;
}
