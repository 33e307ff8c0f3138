/*
 * Picks the line that identifies a provider by its type: the account for plans, the sharer for a
 * received share, and the address without its scheme for the rest. Where details haven't loaded, a
 * general text stands in.
 */
import { chatGptPlanLabel } from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";
import {
  useChatGptStatus,
  useClaudeCodeStatus,
  useCopilotStatus,
} from "../../../client/plan-queries.ts";
import { claudeAccountText } from "../../plans/claude-account-text.ts";
import { withoutScheme } from "../../servers/without-scheme.ts";
import { shareTermsText } from "./shares/share-terms-text.ts";
import { useReceivedShare } from "./shares/use-shares.ts";

/** What tells a provider from others of its kind: its address, or whose it is. */
export function useProviderIdentity({ id, type, baseUrl }: ProviderConfig): string {
  // Hooks must run in the same order at each render, so all four are called and the flag singles
  // out the one that fits the type.
  const chatGpt = useChatGptStatus(type === "chatgpt").data;
  const copilot = useCopilotStatus(type === "copilot").data;
  const claude = useClaudeCodeStatus(type === "claude-code").data;
  const share = useReceivedShare(id, type === "shared").data;
  switch (type) {
    case "chatgpt": {
      const plan = chatGpt?.plan && `${chatGptPlanLabel(chatGpt.plan)} plan`;
      return [chatGpt?.email, plan].filter(Boolean).join(" · ") || "Signed in";
    }
    case "copilot":
      return copilot?.login ? `Signed in as ${copilot.login}` : "Signed in";
    case "claude-code":
      return claude?.signedIn ? claudeAccountText(claude) || "Signed in" : "Not signed in";
    case "shared":
      if (!share) return "Shared with you";
      // An ended share shows why it ended; its terms no longer matter then.
      return share.ended
        ? `Ended: ${share.ended}`
        : `From ${share.terms.sharer} · ${shareTermsText(share.terms)}`;
    default:
      return withoutScheme(baseUrl);
  }
}
