/**
 * Adds a next step for the model to a browser failure, chosen by the first pattern that the
 * message matches, or a general hint when neither does.
 */
const LOST_TAB = /not attached|cannot access|no tab with id|tab was closed|target closed|detached/i;
const NOT_LOADED = /time ?out|timed ?out|net::|err_[a-z_]|failed to load|navigation/i;

/** A failure with what to do next: models tend to give a task up at the first. */
export const withRecovery = (message: string): string => `${message}\n${hintFor(message)}`;

function hintFor(message: string): string {
  // Tested first because a message can match both: "navigation failed: target closed" needs a new
  // tab, not another try.
  if (LOST_TAB.test(message)) {
    return "This tab stopped taking input. Go on in a new one: open the same page again (open with its URL), take the refs from that tab, and carry on with the rest of the task there.";
  }
  if (NOT_LOADED.test(message)) {
    return "Pages sometimes fail to load once: try it again (navigate, or open it in a new tab). If it keeps failing, go on with the rest of the task and come back to it at the end.";
  }
  return "One failed step doesn't end the task: try another way, or go on with the rest and come back to it.";
}
