import { exceptionError, ProviderHttpError } from "../../providers/provider-errors.ts";
import type { ImageEvent, ImageFinish, ImageInstance, ImageRequest } from "../media-adapter.ts";

/**
 * Makes sure that a job ends with exactly one `finish`, whatever the dialect's own sequence does:
 * go on after its end, throw, or just stop.
 * @param run starts the dialect's sequence; called when the first event is wanted
 */
export async function* guardImages(
  { signal }: Pick<ImageRequest, "signal">,
  instance: ImageInstance,
  run: () => AsyncIterable<ImageEvent>,
): AsyncGenerator<ImageEvent, void, undefined> {
  let isFinished = false;
  try {
    for await (const event of run()) {
      isFinished = event.type === "finish";
      yield event;
      if (isFinished) return;
    }
  } catch (failure) {
    // Closing the sequence can fail too, but by then the job is over.
    if (!isFinished) yield endOfFailure(failure, signal, instance);
    return;
  }
  yield { type: "finish", reason: isStopped(signal) ? "aborted" : "done" };
}

function endOfFailure(failure: unknown, signal: AbortSignal, instance: ImageInstance): ImageFinish {
  // A cancellation explains whatever went wrong at the same moment.
  if (isStopped(signal)) return { type: "finish", reason: "aborted" };
  if (failure instanceof ProviderHttpError) {
    return { type: "finish", reason: "error", error: failure.error };
  }
  const cause: unknown = signal.aborted ? signal.reason : failure;
  return { type: "finish", reason: "error", error: exceptionError(cause, instance) };
}

/** By somebody, and not by a limit of time. */
function isStopped({ aborted, reason }: AbortSignal): boolean {
  return aborted && !(reason instanceof Error && reason.name === "TimeoutError");
}
