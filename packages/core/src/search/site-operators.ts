/** The domains that are meant: models also write them as whole addresses. */
export const domainsOf = (written: readonly string[] = []): string[] =>
  written
    .map((each) =>
      each
        .trim()
        .replace(/^https?:\/\//i, "")
        .replace(/\/.*/s, ""),
    )
    .filter((domain) => domain !== "");

/** Engines ignore queries with many operators. */
const MAX_ALLOWED = 4;
const MAX_BLOCKED = 5;

/** What keeps a query to some domains and away from others, in the words of search engines. */
export function operators(allowed: readonly string[], blocked: readonly string[]): string {
  const only = allowed.slice(0, MAX_ALLOWED).map((domain) => `site:${domain}`);
  const without = blocked.slice(0, MAX_BLOCKED).map((domain) => `-site:${domain}`);
  const choice = only.length > 1 ? [`(${only.join(" OR ")})`] : only;
  return [...choice, ...without].join(" ");
}
