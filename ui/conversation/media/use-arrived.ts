import { useState } from "react";

/** Whether somebody watched it being made: only then it comes in with a movement, and loads at once. */
export function useArrived(running: boolean): boolean {
  const [arrived] = useState(running);
  return arrived;
}
