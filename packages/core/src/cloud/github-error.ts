/** GitHub refused something, or it can't be asked. The message is a sentence for people. */
export class GitHubError extends Error {
  override readonly name = "GitHubError";
}

export const answered = (status: number): string => `GitHub answered ${status}.`;
