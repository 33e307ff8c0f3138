const inlineImages = new Set(["image/png", "image/jpeg", "image/gif", "image/webp"]);

/** Pictures that models are shown as pictures; every other file is sent as a document. */
export const isInlineImageMime = (mime: string) => inlineImages.has(mime);

export const isTextMime = (mime: string) =>
  mime.startsWith("text/") || mime === "application/json" || mime === "image/svg+xml";

const textExtensions = new Set(
  (
    "txt csv tsv json jsonl yml yaml toml xml htm html css scss js mjs cjs jsx ts tsx py rb go rs " +
    "java kt swift c h cc cpp hpp cs php sh zsh bash sql lua r m ini cfg conf env log tex svg"
  ).split(" "),
);

/** A file's media type: as the platform tells it, else by the ending of its name. */
export function guessMime({ name, type }: Pick<File, "name" | "type">): string {
  if (type) return type;
  const extension = /\.([^.]+)$/.exec(name)?.[1]?.toLowerCase() ?? "";
  if (extension === "pdf") return "application/pdf";
  if (extension === "md" || extension === "markdown") return "text/markdown";
  return textExtensions.has(extension) ? "text/plain" : "application/octet-stream";
}
