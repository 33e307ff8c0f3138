import { watchFiles } from "../fs/watch-files.ts";

const QUIET_MS = 300;
/** Shorter than the quiet time, so that a burst that two rounds see counts once. */
const ROUND_MS = 250;

/**
 * Calls back once after each burst of changes at the paths or up to two levels below them, where
 * everything lies that makes a definition. Answers how to stop.
 */
export function watchHost(paths: readonly string[], onChange: () => void): () => void {
  let quiet: NodeJS.Timeout | undefined;
  const stop = watchFiles(
    paths,
    () => {
      clearTimeout(quiet);
      quiet = setTimeout(onChange, QUIET_MS).unref();
    },
    { levels: 2, everyMs: ROUND_MS },
  );
  return () => {
    clearTimeout(quiet);
    stop();
  };
}
