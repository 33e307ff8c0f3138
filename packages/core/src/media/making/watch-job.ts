import type { ImageEvent } from "../media-adapter.ts";

export interface JobWatch {
  /** The person's own stop. */
  readonly signal: AbortSignal;
  readonly providerName: string;
  /** The longest silence between two events. The first may take as long as the whole job. */
  readonly idleMs: number;
  readonly totalMs: number;
}

/** The events of a job, which is given a signal that also fires when it takes too long. */
export async function* watchJob(
  start: (signal: AbortSignal) => AsyncIterable<ImageEvent>,
  { signal, providerName, idleMs, totalMs }: JobWatch,
): AsyncGenerator<ImageEvent, void, undefined> {
  const idle = new AbortController();
  const stop = () => {
    const message = `${providerName} sent nothing for too long.`;
    idle.abort(new DOMException(message, "TimeoutError"));
  };
  let timer: NodeJS.Timeout | undefined;
  try {
    for await (const event of start(
      AbortSignal.any([signal, idle.signal, AbortSignal.timeout(totalMs)]),
    )) {
      // What the caller does with an event isn't the provider's silence.
      clearTimeout(timer);
      yield event;
      timer = setTimeout(stop, idleMs).unref();
    }
  } finally {
    clearTimeout(timer);
  }
}
