import type { QueuePriority } from "../../providers/model-adapter.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { ResolvedModel, UsageEntry } from "../ports.ts";
import { collectText, type HelperRequest } from "./collect-text.ts";

/** What a model is asked about a conversation, beside its turns. */
export interface SideQuestion extends Pick<HelperRequest, "maxOutputTokens" | "user"> {
  readonly system: string;
  readonly priority: QueuePriority;
  /** Limits the answer alone. */
  readonly requestMs: number;
  /** Limits the answer and the wait for the model's server. */
  readonly timeoutMs: number;
  readonly signal?: AbortSignal;
  /** Told how many requests are ahead, and null once none is. */
  readonly onWait?: (ahead: number | null) => void;
}

/** Answers what the model says. Its use counts for the session's owner. */
export async function askBeside(
  session: Pick<SessionRow, "id" | "mode" | "userId">,
  model: ResolvedModel,
  question: SideQuestion,
  recordUsage: (entry: UsageEntry) => void,
): Promise<string> {
  const { system, user, maxOutputTokens, priority, requestMs, timeoutMs, onWait } = question;
  const { id: sessionId, userId, mode } = session;
  const timeLimit = AbortSignal.timeout(timeoutMs);
  const signal = question.signal ? AbortSignal.any([question.signal, timeLimit]) : timeLimit;
  return collectText(model, {
    system: [{ text: system }],
    user,
    maxOutputTokens,
    signal,
    queue: { priority, timeoutMs: requestMs, owner: sessionId, ...(onWait && { onWait }) },
    onUsage: (usage) => recordUsage({ model: model.info, sessionId, userId, mode, usage }),
  });
}
