import type { ImageEvent } from "../media-adapter.ts";

const STOP_TIMEOUT_MS = 5000;

/**
 * The events of a job. When the signal fires before their end, the server is told to stop the job,
 * and nobody waits for what it says to that.
 */
export async function* stopOnAbort(
  events: AsyncIterable<ImageEvent>,
  signal: AbortSignal,
  stop: (limit: AbortSignal) => readonly Promise<Response | undefined>[],
): AsyncGenerator<ImageEvent, void, undefined> {
  const tell = () => {
    for (const request of stop(AbortSignal.timeout(STOP_TIMEOUT_MS))) {
      request.then((response) => response?.body?.cancel()).catch(() => {});
    }
  };
  signal.addEventListener("abort", tell, { once: true });
  try {
    yield* events;
  } finally {
    signal.removeEventListener("abort", tell);
  }
}
