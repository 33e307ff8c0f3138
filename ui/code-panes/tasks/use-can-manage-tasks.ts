import { useCoop } from "../../conversation/coop/coop-context.ts";

/** Guests see what runs on the host's computer, and leave it alone. */
export function useCanManageTasks(): boolean {
  const coop = useCoop();
  return !coop.shared || coop.isHost;
}
