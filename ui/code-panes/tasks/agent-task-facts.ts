/*
 * Condenses a sub-agent's session state into one line of text: model, tokens, tool uses and
 * current activity. Facts that are missing are filtered out before joining, so no stray separators
 * remain.
 */
import { formatTokens } from "../../client/format-tokens.ts";
import { useModels } from "../../client/model-queries.ts";
import { pluralCount } from "../../client/plural-count.ts";
import type { SessionState } from "../../conversation/session-state.ts";
import { useSessionState } from "../../conversation/session-stores.ts";
import { toolUseCount } from "../../conversation/steps/sub-agent-state.ts";
import { turnStatus } from "../../conversation/turn-status.ts";

/** What a model is called; its reference where it isn't offered any more. */
export function useModelName(ref: string | null | undefined): string | null {
  const { data: models = [] } = useModels();
  // Comes after the hook, which has to run even without a reference.
  if (!ref) return null;
  return models.find((model) => model.ref === ref)?.displayName ?? ref;
}

function tokensOf(state: SessionState): number {
  const live = turnStatus(state)?.contextUsed;
  // Zero counts as no live figure and falls through to the last assistant message.
  if (live) return live;
  const usage = state.messages.findLast(({ role }) => role === "assistant")?.usage;
  if (!usage) return 0;
  // Cache counts may be absent: 1200 input, 8000 read from cache and 300 output give 9500.
  return usage.input + (usage.cacheRead ?? 0) + (usage.cacheWrite ?? 0) + usage.output;
}

/** What a sub-agent at work is and does, fact by fact. */
export function useAgentTaskFacts(sessionId: string): string {
  const state = useSessionState(sessionId);
  const model = useModelName(state.session?.model);
  const tokens = tokensOf(state);
  const activity =
    state.session?.status === "waiting" ? "Waiting for your approval" : turnStatus(state)?.verb;
  return [
    model,
    tokens > 0 && `${formatTokens(tokens)} tokens`,
    pluralCount(toolUseCount(state), "tool use"),
    activity,
  ]
    .filter(Boolean)
    .join(" · ");
}
