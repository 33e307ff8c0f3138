const longestId = 48;

/** "LM Studio" becomes "lm-studio". Empty when nothing in the text can stand in an id. */
export function slugifyId(text: string): string {
  return text
    .toLowerCase()
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-+/, "")
    .slice(0, longestId)
    .replace(/-+$/, "");
}

export function uniqueId(slug: string, taken: ReadonlySet<string>): string {
  const base = slug || "provider";
  let id = base;
  for (let n = 2; taken.has(id); n++) {
    const suffix = `-${n}`;
    id = base.slice(0, longestId - suffix.length).replace(/-+$/, "") + suffix;
  }
  return id;
}
