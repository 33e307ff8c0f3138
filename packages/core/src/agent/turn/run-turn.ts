import type { Message, MessageError, StopReason, ToolResultPart } from "@velmora/protocol/messages";
import { newMessage } from "../../sessions/new-message.ts";
import { REPEAT_STOP, RepetitionGuard } from "./repetition-guard.ts";
import { hasOutput } from "./reply-parts.ts";
import { type StreamedReply, streamAssistantMessage } from "./stream-message.ts";
import { executeToolCalls } from "./tool-calls.ts";
import type { PreparedRequest, TurnOptions, TurnResult } from "./turn-options.ts";

/**
 * Lets the model answer: asks for a reply, runs the tools that it calls, and asks again with their
 * results, until it answers without a call, a limit is reached or the run is stopped. Failures of
 * the model and of tools are part of the result; what the options' functions throw gets through.
 */
export async function runTurn(options: TurnOptions): Promise<TurnResult> {
  const { signal, admit, onOutputCut, maxSteps = Number.POSITIVE_INFINITY } = options;
  const guard = new RepetitionGuard();
  let lastAssistantId: string | null = null;
  let continuedCut = false;
  let continuedEmptyCut = false;
  const end = (stopReason: StopReason, error: MessageError | null = null): TurnResult => ({
    stopReason,
    error,
    lastAssistantId,
  });

  for (let step = 0; step < maxSteps; step++) {
    if (signal.aborted) return end("aborted");
    const admission = await admit?.();
    if (admission?.error) return end("error", admission.error);
    const reply = await requestReply(options).finally(() => admission?.release());
    const { message, stopReason, error } = reply;
    lastAssistantId = message.id;

    if (stopReason === "max_tokens" && !signal.aborted) {
      const isEmpty = !hasOutput(message.parts);
      if (isEmpty && (continuedEmptyCut || !onOutputCut)) return end("error", EMPTY_OUTPUT);
      if (onOutputCut && (isEmpty || !continuedCut)) {
        continuedCut = true;
        continuedEmptyCut ||= isEmpty;
        await onOutputCut();
        continue;
      }
    }

    const calls = message.parts.filter((part) => part.type === "tool_call");
    if (stopReason !== "tool_use" || calls.length === 0 || signal.aborted) {
      return end(stopReason, error);
    }
    const results = await executeToolCalls(calls, options, message.id);
    const repeats = guard.review(calls, results);
    await storeResults(options, message, results);
    if (repeats >= REPEAT_STOP) return end("error", REPEATING);
  }
  return end("error", {
    code: "max_steps",
    message: `Stopped after ${maxSteps} tool steps. Send a message to continue.`,
    retryable: false,
  });
}

const EMPTY_OUTPUT: MessageError = {
  code: "empty_output",
  message:
    "The model used its whole output limit without writing anything (its reasoning may have used it all). Try a lower reasoning effort or a different model.",
  retryable: false,
};

const REPEATING: MessageError = {
  code: "repeating",
  message: `Stopped: the same action ran ${REPEAT_STOP} times with the same result. Send a message to continue, ideally saying what to do differently.`,
  retryable: false,
};

/** Streams one reply. A request that overflows the context window is made once more, smaller. */
async function requestReply(options: TurnOptions): Promise<StreamedReply> {
  const { recoverOverflow, prepare } = options;
  const reply = await streamAssistantMessage(options, await prepare(), Boolean(recoverOverflow));
  if (!reply.detached || !reply.error) return reply;
  const prepared = await prepareSmaller(options, reply.message, reply.error);
  return streamAssistantMessage(options, prepared, false, reply.message);
}

async function prepareSmaller(
  options: TurnOptions,
  setAside: Message,
  refusal: MessageError,
): Promise<PreparedRequest> {
  try {
    await options.recoverOverflow?.(refusal);
    return await options.prepare();
  } catch (error) {
    // Nobody will take up the empty reply again, and it would stay as an alternative to the next.
    await options.repo.deleteMessage(setAside.id);
    options.emit({ type: "branch" });
    throw error;
  }
}

async function storeResults(
  { repo, sessionId, emit }: TurnOptions,
  reply: Message,
  results: ToolResultPart[],
): Promise<void> {
  const message = await repo.insertMessage({
    ...newMessage(sessionId, { role: "tool", parts: results }),
    parentId: reply.id,
  });
  emit({ type: "message", message });
}
