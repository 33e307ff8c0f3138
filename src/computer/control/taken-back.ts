/** What the agent is told for the rest of the turn in which the person held Esc. */
export const TAKEN_BACK =
  "The person took the computer back (held Esc). Don’t use the computer again in this turn: finish another way if you can, or stop and tell them what you couldn’t do and why.";
