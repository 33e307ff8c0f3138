import { nativeEfforts } from "@velmora/protocol/effort";
import type { Usage } from "@velmora/protocol/messages";
import type { Effort } from "@velmora/protocol/models";
import type { QueueOptions, SystemBlock } from "../../providers/model-adapter.ts";
import { loneQuestion } from "../../sessions/new-message.ts";
import { wellFormed } from "../../well-formed.ts";
import type { ResolvedModel } from "../ports.ts";

/** A question to a model beside the conversations. */
export interface HelperRequest {
  readonly system: readonly SystemBlock[];
  readonly user: string;
  readonly maxOutputTokens: number;
  readonly signal: AbortSignal;
  readonly queue?: QueueOptions;
  readonly onUsage?: (usage: Usage) => void;
}

/** Answers the whole reply's text as it came; fails with the provider's message. */
export async function collectText(model: ResolvedModel, request: HelperRequest): Promise<string> {
  const { adapter, info } = model;
  const { system, user, maxOutputTokens, signal, queue, onUsage } = request;
  const events = adapter.stream({
    model: info.modelId,
    system: wellFormed(system),
    messages: [loneQuestion(wellFormed(user))],
    maxOutputTokens,
    effort: helperEffort(model),
    beside: true,
    contextLength: info.contextLength,
    signal,
    ...(queue && { queue }),
  });
  let text = "";
  for await (const event of events) {
    if (event.type === "text") text += event.delta;
    if (event.type === "text_snapshot") text = event.text;
    if (event.type === "usage") onUsage?.(event.usage);
    if (event.type === "finish" && event.error) throw new Error(event.error.message);
  }
  // A reply that was cut off ends like a whole one.
  signal.throwIfAborted();
  return text;
}

/** The lowest level that the model takes; null where a request had better not name any. */
function helperEffort({ adapter, info }: ResolvedModel): Effort | null {
  if (info.capabilities.reasoning !== "effort" || adapter.type === "anthropic") return null;
  return nativeEfforts(info)[0] ?? null;
}
