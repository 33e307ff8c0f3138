import { Refusal } from "@velmora/protocol/refusal";

/** GitHub refused something, or it can't be asked. The message is a sentence for people. */
export class GitHubError extends Refusal {
  override readonly name = "GitHubError";

  constructor(message: string) {
    super("github_failed", message);
  }
}

export const answered = (status: number): string => `GitHub answered ${status}.`;
