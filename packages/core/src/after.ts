import type { Clock } from "./clock.ts";

/** Acts once the time has passed, unless the function that it answers is called before. */
export function after(clock: Pick<Clock, "sleep">, ms: number, act: () => void): () => void {
  const stopped = new AbortController();
  void clock.sleep(ms, stopped.signal).then(() => {
    if (!stopped.signal.aborted) act();
  });
  return () => stopped.abort();
}
