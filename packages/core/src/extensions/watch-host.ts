import { watchFiles } from "../fs/watch-files.ts";

const QUIET_MS = 300;
/** People may keep many files beside their skills. */
const ROUND_MS = 500;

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
