import { pluralCount } from "../../client/plural-count.ts";

/** How long to wait, in whole seconds or minutes, rounded up: a wait never ends early. */
export function formatRetryWait(milliseconds: number): string {
  const seconds = Math.max(1, Math.ceil(milliseconds / 1000));
  return seconds < 60
    ? pluralCount(seconds, "second")
    : pluralCount(Math.ceil(seconds / 60), "minute");
}
