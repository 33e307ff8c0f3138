import type { ClaudeCodeStatus } from "@velmora/protocol/models";

/** Whose Claude plan it is, and which; empty when neither is known. */
export function claudeAccountText({ account }: Pick<ClaudeCodeStatus, "account">): string {
  const plan = account?.plan && `${account.plan[0]?.toUpperCase()}${account.plan.slice(1)} plan`;
  return [account?.email, plan].filter(Boolean).join(" · ");
}
