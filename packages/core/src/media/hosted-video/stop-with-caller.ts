import type { ImageEvent } from "../media-adapter.ts";

/** Time for the service to hear that nobody wants the job any more. */
const STOP_MS = 5000;

/** Events of a job that is also stopped at its service when whoever wanted it has stopped it. */
export async function* stopWithCaller(
  events: AsyncIterable<ImageEvent>,
  caller: AbortSignal,
  stop: (signal: AbortSignal) => Promise<unknown>,
): AsyncGenerator<ImageEvent, void, undefined> {
  let isOver = false;
  try {
    for await (const event of events) {
      isOver = event.type === "finish";
      yield event;
    }
  } finally {
    // The caller's end is what counts; the service may well have none for this job.
    if (caller.aborted && !isOver) await stop(AbortSignal.timeout(STOP_MS)).catch(() => {});
  }
}
