/**
 * Calls `run` at the first request, then at most every `ms` milliseconds while more come; the last one
 * is always followed. `cancel` drops what is still due.
 */
export function atMostEvery(ms: number, run: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isDue = false;
  const request = () => {
    isDue = timer !== undefined;
    if (isDue) return;
    timer = setTimeout(() => {
      timer = undefined;
      if (isDue) request();
    }, ms);
    run();
  };
  return { request, cancel: () => clearTimeout(timer) };
}
