/** Hides each of the values wherever it stands in a text. One that holds another has to come first. */
export function maskSecrets(text: string, values: readonly string[]): string {
  return values.reduce((masked, value) => masked.replaceAll(value, "••••"), text);
}
