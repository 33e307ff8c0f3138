/** What happens to the whole window, for the stores that outlive its pages. */
import { createSignal } from "./signal.ts";

/**
 * The person has left, and the next one mustn't see what they saw. Whoever keeps something of theirs
 * forgets it now, without a call: nobody is signed in any more.
 */
export const personLeft = createSignal();

/** The app lock was taken off: what happened behind it wasn't told to the window. */
export const unlocked = createSignal();
