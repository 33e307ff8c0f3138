import type { GitHubRepo } from "@velmora/protocol/codespaces";

/** The repositories whose names hold each word of what was typed. */
export function filterRepositories(
  repositories: readonly GitHubRepo[],
  query: string,
): GitHubRepo[] {
  const words = query.toLowerCase().split(/\s+/);
  return repositories.filter(({ fullName }) => {
    const name = fullName.toLowerCase();
    return words.every((word) => name.includes(word));
  });
}
