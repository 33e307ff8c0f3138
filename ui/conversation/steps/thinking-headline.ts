/** The newest line of a model's thoughts, without its markup. */
export function thinkingHeadline(text: string): string {
  const line = text.trimEnd().split("\n").at(-1) ?? "";
  return line
    .replace(/^[\s#>*-]+/, "")
    .replaceAll("**", "")
    .trim();
}
