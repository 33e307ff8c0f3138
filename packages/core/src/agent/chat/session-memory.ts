/**
 * What keeps a session's state in memory is told of the session's life, and clears what is its own.
 * All calls return at once: nothing may come between them and the change that they tell of.
 */
export interface SessionMemory {
  /** A turn takes the session. Refused turns don't come this far. */
  turnStarting?(sessionId: string): void;
  /** The turn's message is stored, and its run begins. */
  runBegan?(sessionId: string): void;
  /** The run ended, and leaves the session free. */
  runEnded?(sessionId: string): void;
  /** A stopped run didn't end in time, so the session was taken from it. */
  letGo?(sessionId: string): void;
  /** The session is being deleted. */
  discard?(sessionId: string): void;
}
