/*
 * Has the small model answer a question from a page's text, on behalf of a session. The session's
 * row supplies the current model, the owner and the mode, which decide the model used, the
 * allowance and where the use is counted.
 */
import { escapeTags } from "@velmora/protocol/tags";
import { type TemplateOverrides, template } from "../../prompts/template.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import { requireSession } from "../chat/require-session.ts";
import type { ChatServiceDeps } from "../ports.ts";
import type { UsageGate } from "../runs/usage-gate.ts";
import type { SubAgents } from "../sub-agents/sub-agents.ts";
import { collectText } from "./collect-text.ts";

/**
 * An upper bound: a model that can write 2,000 tokens gets 2,000, one that can write 8,000 gets
 * 4,000.
 */
const MAX_OUTPUT_TOKENS = 4_000;

export interface PageAnswersDeps extends Pick<ChatServiceDeps, "recordUsage"> {
  readonly repo: Pick<SessionRepo, "getRow">;
  readonly subAgents: Pick<SubAgents, "smallModel">;
  readonly usage: Pick<UsageGate, "backgroundAllowed">;
  readonly promptOverrides: () => TemplateOverrides;
}

/** The small model's answer from a web page; null when the session's own model has to read it. */
export async function answerFromPage(
  deps: PageAnswersDeps,
  page: string,
  question: string,
  sessionId: string,
  signal: AbortSignal,
): Promise<string | null> {
  const { repo, subAgents, usage, promptOverrides, recordUsage } = deps;
  const { model: current, userId, mode, parentSessionId } = await requireSession(repo, sessionId);
  const model = await subAgents.smallModel(current, userId);
  if (!model || !(await usage.backgroundAllowed(userId))) return null;
  // A failed request rejects instead of giving null, so callers must handle both. The page is
  // escaped before it is wrapped, and the question is passed as it is.
  return collectText(model, {
    system: [{ text: template("web-fetch", promptOverrides()) }],
    user: `<page>\n${escapeTags(page)}\n</page>\n\nQuestion: ${question}`,
    maxOutputTokens: Math.min(model.info.maxOutput, MAX_OUTPUT_TOKENS),
    signal,
    queue: { priority: parentSessionId === null ? "foreground" : "subagent", owner: sessionId },
    onUsage: (used) => recordUsage({ model: model.info, sessionId, userId, mode, usage: used }),
  });
}
