/** A name for people who download it: "a-red-lighthouse-1f0c3b.png". */
export function generatedFileName(
  text: string,
  { blob, extension, fallback }: { blob: string; extension: string; fallback: string },
): string {
  const words = text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-/, "")
    .slice(0, 40)
    .replace(/-$/, "");
  return `${words || fallback}-${blob.slice(0, 6)}.${extension}`;
}
