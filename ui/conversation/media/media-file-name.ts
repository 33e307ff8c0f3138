const longestName = 40;

/** A name that tells what is in the file: "a-cat-on-the-moon-3fa9c2.png". */
export function mediaFileName(
  { prompt, blob }: { readonly prompt: string; readonly blob: string },
  fallback: string,
  extension: string,
): string {
  const words = prompt
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-/, "")
    .slice(0, longestName)
    .replace(/-$/, "");
  return `${words || fallback}-${blob.slice(0, 6)}.${extension}`;
}
