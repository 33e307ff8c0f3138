/** What a source answers in time, else the fallback: a report never waits for what is broken. */
export async function withDeadline<Result, Fallback>(
  source: () => Promise<Result>,
  fallback: Fallback,
  milliseconds = 4000,
): Promise<Result | Fallback> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<Fallback>((resolve) => {
    timer = setTimeout(() => resolve(fallback), milliseconds);
  });
  try {
    return await Promise.race([source(), late]);
  } catch {
    return fallback;
  } finally {
    clearTimeout(timer);
  }
}
